import type { BackupEntry, BackupStats, RestoreOutcome } from "../../core/features/backups";
import { showDateAndTime } from "../../formats/dates";
import { counted } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import type { Question } from "../../stores/confirmation";

/** Where the versions are, and what that means for them. */
export function tellPlace({
  protected: isProtected,
  all_kept_for_days: days,
  max_versions: most,
}: BackupStats) {
  if (!isProtected) {
    return "Kept in your own folder, because Quelvane's background service is not running: ransomware running as you could delete them.";
  }
  const kept =
    "Kept by Quelvane's background service, in a folder only it and administrators can open, so ransomware running as you cannot reach them directly.";
  if (days === 0) return kept;
  return `${kept} Every version from the last ${days} days is kept, then at least the newest ${most} of a file. Deleting one asks for an administrator's permission.`;
}

export function tellNotMoved(count: number): string {
  const [are, them] = count === 1 ? ["it is", "it"] : ["they are", "them"];
  return `${counted(count, "version")} kept earlier in your own folder could not be moved here yet: ${are} not listed, and ransomware running as you could delete ${them}. Moving them is tried again when you open this page.`;
}

export function askToRestore(entry: BackupEntry, versions: BackupEntry[], stats: BackupStats): Question {
  const { version, backed_up_at } = entry;
  const name = showName(entry.file_name);
  const others = versions.map((each) => each.version).filter((each) => each !== version);
  const makesRoom = stats.all_kept_for_days === 0 && versions.length >= stats.max_versions;
  const room = makesRoom
    ? ` Up to ${stats.max_versions} versions of a file are kept, so keeping it may remove the oldest, v${Math.min(...others)}.`
    : "";
  return {
    title: `Restore v${version} of ${name}?`,
    body: `${name} gets back what it held on ${showDateAndTime(backed_up_at)}, in place of what it holds now. What it holds now is kept first, so you can undo this.${room}`,
    confirm: `Restore v${version}`,
    cancel: "Leave it as it is",
  };
}

/** When what the file holds could not be kept first. */
export function askToRestoreAnyway({ file_name, version }: BackupEntry, reason: string): Question {
  const why = reason.trim();
  return {
    title: `Restore v${version} without keeping what ${showName(file_name)} holds now?`,
    body: `What it holds now could not be kept first: ${why}${/[.!?]$/.test(why) ? "" : "."} Nothing has been restored yet. If you restore anyway, what it holds now is replaced, and cannot be got back.`,
    confirm: "Restore anyway",
    cancel: "Leave it as it is",
    tone: "danger",
  };
}

export function tellRestored({ file_name, version }: BackupEntry, outcome: RestoreOutcome): string {
  const name = showName(file_name);
  const { kept_as, kept_new, removed } = outcome;
  const restored = `Restored v${version} of ${name}.`;
  if (outcome.could_not_keep !== null) return `Nothing was restored: ${name} is as it was.`;
  if (outcome.unchanged) return `${name} already holds v${version}: nothing was changed.`;
  if (outcome.not_kept) return `${restored} What it held before was not kept, as you chose.`;
  if (kept_as === null) return `${restored} There was no file there, so there was nothing to keep.`;
  if (!kept_new)
    return `${restored} What it held before was already kept as v${kept_as}: restore that to undo this.`;
  const room = removed === null ? "" : ` The oldest version, v${removed}, made room for it.`;
  return `${restored} What it held before is kept as v${kept_as}: restore that to undo this.${room}`;
}

export function askToDelete({ file_name, version }: BackupEntry, isOnly: boolean): Question {
  const name = showName(file_name);
  return {
    title: `Delete v${version} of ${name}?`,
    body: isOnly
      ? `It is the only version of ${name} kept, so it can no longer be rolled back. The file itself is not touched.`
      : `This version is deleted for good. ${name} itself is not touched.`,
    confirm: `Delete v${version}`,
    cancel: "Keep it",
    tone: "danger",
  };
}

export function tellDeleted({ file_name, version }: BackupEntry, isOnly: boolean): string {
  return `Deleted v${version} of ${showName(file_name)}.${isOnly ? " No version of it is kept now." : ""}`;
}
