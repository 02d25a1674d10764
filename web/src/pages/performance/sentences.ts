import type { BrowserCleaned, JunkCleaned, JunkSummary } from "../../core/features/cleanup";
import { counted, showSize } from "../../formats/numbers";

export interface Outcome {
  ok: boolean;
  headline: string;
  detail?: string;
}

/** What a clean of junk files came to. */
export function tellJunk({ files_cleaned, bytes_freed, files_left, bytes_left }: JunkCleaned): Outcome {
  const left =
    `${counted(files_left, "file")} (${showSize(bytes_left)}) could not be removed: in use by a program, protected by ` +
    "the system, or changed since the list was made. Restarting the computer usually helps.";
  if (files_cleaned > 0) {
    const headline = `Cleaned ${counted(files_cleaned, "file")}, freed ${showSize(bytes_freed)}`;
    return files_left > 0 ? { ok: true, headline, detail: left } : { ok: true, headline };
  }
  if (files_left > 0) return { ok: false, headline: "Nothing could be removed", detail: left };
  return { ok: true, headline: "Nothing to clean", detail: "Those files are no longer there." };
}

/** Why some junk is not offered. */
export function tellJunkLeftAlone(junk: JunkSummary): string[] {
  const { in_use_files, in_use_folders, folders_not_checked: unchecked } = junk;
  const notes = [];
  if (in_use_files > 0) {
    const [are, they] = in_use_files === 1 ? ["is", "it is"] : ["are", "they are"];
    notes.push(
      `${counted(in_use_files, "file")} (${showSize(junk.in_use_bytes)}) ${are} open in a program or protected by the ` +
        `system, so ${they} not offered. Closing programs or restarting the computer lets them go.`,
    );
  }
  if (in_use_folders > 0) {
    const [have, they] = in_use_folders === 1 ? ["has", "it is"] : ["have", "they are"];
    notes.push(
      `${counted(in_use_folders, "folder")} (${showSize(junk.in_use_folder_bytes)}) ${have} a file open in a program, ` +
        `so ${they} left as ${they}.`,
    );
  }
  if (unchecked > 0) {
    notes.push(
      `${counted(unchecked, "folder")} could not be looked through in time, so ` +
        `${unchecked === 1 ? "it is" : "they are"} not offered this time.`,
    );
  }
  notes.push(
    junk.recent_bytes > 0
      ? `Left alone: ${showSize(junk.recent_bytes)} put in Temp or changed there in the last 24 hours, in case a program ` +
          "is still using it. A folder is offered only once nothing in it has changed for a day."
      : "Anything put in Temp or changed there in the last 24 hours is left alone, in case a program is still using it.",
  );
  return notes;
}

const MUCH = 1024 ** 2;

/** What a clean of a browser's cache came to. */
export function tellBrowser(cleaned: BrowserCleaned): Outcome {
  const { browser, files_removed, files_left, bytes_left } = cleaned;
  const muchIsLeft = bytes_left >= MUCH;
  if (files_removed > 0) {
    const headline = `${browser}: freed ${showSize(cleaned.cleaned_bytes)}.`;
    return muchIsLeft
      ? {
          ok: true,
          headline,
          detail: `${counted(files_left, "file")} in use. Close ${browser} and click Clean again to finish.`,
        }
      : { ok: true, headline };
  }
  if (muchIsLeft)
    return {
      ok: false,
      headline: `${browser} is using its cache files.`,
      detail: `Close ${browser} and click Clean again.`,
    };
  return { ok: true, headline: `${browser}: nothing to clean.` };
}

const DAY_MS = 86_400_000;
/** From when on a program counts as not opened. */
export const IDLE_DAYS = 90;

/** Whole days since a program was opened; null when that is not known. */
export function daysSince(opened: string | null, now = Date.now()): number | null {
  const at = opened === null ? NaN : Date.parse(opened);
  return Number.isNaN(at) ? null : Math.floor((now - at) / DAY_MS);
}

/** "2 years", "4 months", "8 weeks" */
export function showSpan(days: number): string {
  if (days >= 365) return `${Math.floor(days / 365)} year${days >= 730 ? "s" : ""}`;
  if (days >= 60) return `${Math.floor(days / 30)} months`;
  return `${Math.floor(days / 7)} weeks`;
}
