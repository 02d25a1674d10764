import { invoke } from "../core/call";
import type { Detection } from "../core/features/findings";
import { liesIn } from "../formats/paths";
import { quarantine } from "./quarantine";

type Found = Pick<Detection, "id" | "path" | "action">;

/** The lines of the threat log, with two more actions where it has no word of its own: "deleted" for a file that was
 * quarantined and is there no more, and "excluded" for one that was allowed by its folder. Without the lists that tell
 * them apart, the log's word stays. */
export async function withFates<Line extends Found>(lines: Line[]): Promise<Line[]> {
  const has = (action: string) => lines.some((line) => line.action === action);
  // After the log: what was quarantined since must not seem deleted.
  const [held, exclusions] = await Promise.all([
    has("quarantined") ? invoke("get_quarantine_items").catch(() => null) : null,
    has("allowed") ? invoke("list_exclusions").catch(() => null) : null,
  ]);
  const heldIds = held && new Set(held.map(({ id }) => id));
  const hasLeft = (id: string) => heldIds?.has(id) === false && !quarantine.isToRestore(id);
  const folders = exclusions?.filter(({ kind }) => kind === "folder") ?? [];
  const fateOf = ({ id, path, action }: Line) => {
    if (action === "quarantined" && hasLeft(id)) return "deleted";
    if (action === "allowed" && folders.some((folder) => liesIn(path, folder.path))) return "excluded";
    return action;
  };
  return lines.map((line) => ({ ...line, action: fateOf(line) }));
}
