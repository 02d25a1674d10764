import type { Leftover, Watcher } from "../../core/features/watching";
import { confirmation } from "../../stores/confirmation";
import { isOwnCertificate } from "./sentences";

/** Asks before several things go at once, and says what the system will ask then. */
export function askToRemoveAll(what: string, items: (Watcher | Leftover)[]): Promise<boolean> {
  let body = "Each is kept exactly as it is before it is removed, so Undo puts it back.";
  if (items.some(({ removal }) => removal?.by === "admin"))
    body += " This computer asks for an administrator once, for the computer's settings.";
  if (items.some((item) => "verdict" in item && isOwnCertificate(item)))
    body += " This computer asks you to confirm each certificate authority in your own store.";
  return confirmation.ask({ title: `Remove all ${items.length} ${what}?`, body, confirm: "Remove all" });
}
