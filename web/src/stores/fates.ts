import { invoke } from "../core/call";
import type { Detection } from "../core/features/findings";
import { quarantine } from "./quarantine";

type Found = Pick<Detection, "id" | "action">;

/** The lines of the threat log, with one more action where it has no word of its own: "deleted" for a file that was
 * quarantined and is there no more. When the quarantine can't be read, the log's word stays. */
export async function withFates<Line extends Found>(lines: Line[]): Promise<Line[]> {
  if (!lines.some(({ action }) => action === "quarantined")) return lines;
  // After the log: what was quarantined since must not seem deleted.
  const held = await invoke("get_quarantine_items").catch(() => null);
  if (!held) return lines;
  const heldIds = new Set(held.map(({ id }) => id));
  const wasDeleted = ({ id, action }: Line) =>
    action === "quarantined" && !heldIds.has(id) && !quarantine.isToRestore(id);
  return lines.map((line) => (wasDeleted(line) ? { ...line, action: "deleted" } : line));
}
