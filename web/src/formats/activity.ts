import type { ActivityEntry } from "../core/features/app";

const DEEDS: Record<string, string> = {
  deleted: "Deleted",
  closed: "Closed",
  removed: "Removed",
  restored: "Put back",
};

/** What the program did, in a word. */
export function showDeed({ kind, done }: ActivityEntry): string {
  if (!done) return "Not done";
  return DEEDS[kind.split(".")[1] ?? ""] ?? "Done";
}
