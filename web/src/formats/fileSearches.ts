import type {
  Deleting,
  Duplicates,
  DuplicateGroup,
  FileSearchProgress,
  LargeFiles,
  ListedFile,
  SearchCounts,
} from "../core/features/cleanup";
import { onWindows } from "../core/platform";
import { counted, showCount, showSize } from "./numbers";
import { showName } from "./paths";

/** How far a search is: a sentence, and percent where they are known. */
export function tellProgress(progress: FileSearchProgress | null): { text: string; percent?: number } {
  if (!progress) return { text: "Starting…" };
  const { phase, files: done, files_total, bytes_done, bytes_total } = progress;
  if (phase === "comparing")
    return {
      text: `Comparing files of the same size: ${showCount(done)} of ${showCount(files_total)}.`,
      percent: share(done, files_total),
    };
  if (phase === "reading")
    return {
      text: `Reading the files that start the same: ${showSize(bytes_done)} of ${showSize(bytes_total)}.`,
      percent: share(bytes_done, bytes_total),
    };
  return { text: `Looked at ${counted(done, "file")}.` };
}

function share(done: number, total: number): number | undefined {
  return total > 0 ? Math.min(100, Math.round((100 * done) / total)) : undefined;
}

/** What a search found, and how much it looked at. */
export function tellLargeFiles({ files: found, more, min_bytes, root, looked_at }: LargeFiles) {
  const which = `over ${showSize(min_bytes)} in ${showName(root)}`;
  const rest = more > 0 ? `, and ${showCount(more)} more not listed` : "";
  const biggest = counted(found.length, "biggest file");
  return {
    found: found.length === 0 ? `No file ${which}.` : `The ${biggest} ${which}${rest}.`,
    lookedAt: `Looked at ${counted(looked_at, "file")}.`,
  };
}

export function tellDuplicates({ groups, looked_at }: Duplicates) {
  const frees = groups.reduce((bytes, group) => bytes + freed(group), 0);
  const have = counted(groups.length, "file has", "files have");
  return {
    found:
      groups.length === 0
        ? "No duplicates found."
        : `${have} copies: ${onWindows() ? "moving" : "removing"} every copy but one frees ${showSize(frees)}.`,
    lookedAt: `Looked at ${counted(looked_at, "file")}.`,
  };
}

/** The bytes that a group frees when one copy stays. */
export function freed({ size_bytes, files: copies }: DuplicateGroup): number {
  return size_bytes * Math.max(0, copies.length - 1);
}

/** What a search left out, a sentence each. */
export function tellLeftOut(found: SearchCounts & Partial<Duplicates>): string[] {
  const { stopped, not_read, left_out, cut, more_groups = 0 } = found;
  const notes = [];
  if (stopped) notes.push("Stopped: this is what was found before it stopped.");
  if (not_read > 0)
    notes.push(`${counted(not_read, "folder")} this computer did not let Quelvane read.`);
  if (left_out > 0)
    notes.push(`${counted(left_out, "link or cloud file was", "links and cloud files were")} left out.`);
  if (cut)
    notes.push(
      `More files than one search compares: ${onWindows() ? "choose a smaller folder to look through the rest" : "the rest was not looked at"}.`,
    );
  if (more_groups > 0)
    notes.push(`${showCount(more_groups)} more groups of copies, freeing less, are not listed.`);
  return notes;
}

/** What became of files that were to go to the recycle bin. */
export interface Moved {
  sentence: string;
  /** Why a file stayed, a line each. */
  lines: { id: string; text: string }[];
}

export function tellMoved(chosen: ListedFile[], { deleted, not_deleted, freed_bytes }: Deleting): Moved {
  const parts = [];
  if (deleted.length > 0) {
    const them = deleted.length === 1 ? "it" : "them";
    parts.push(
      `Moved ${counted(deleted.length, "file")} (${showSize(freed_bytes)}) to the Recycle Bin. You can take ${them} back from there.`,
    );
  }
  if (not_deleted.length > 0) parts.push(`${showCount(not_deleted.length)} not moved:`);
  const names = new Map(chosen.map(({ id, name }) => [id, showName(name)]));
  return {
    sentence: parts.join(" ") || "Nothing was moved.",
    lines: not_deleted.map(({ id, why }, at) => ({ id: String(at), text: `${names.get(id) ?? id}: ${why}` })),
  };
}

export function tellNotMoved(chosen: ListedFile[], error: string): Moved {
  const what = chosen.length === 1 ? showName(chosen[0]!.name) : counted(chosen.length, "file");
  return { sentence: "Nothing was moved:", lines: [{ id: "error", text: `${what}: ${error}` }] };
}
