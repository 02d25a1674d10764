import type { BackupCommands, BackupEntry } from "../../../src/core/features/backups";
import { asked, hoursAgo } from "../asked";

const home = "/Users/rosa/Documents";
const entry = (path: string, version: number, hours: number, kilobytes: number): BackupEntry => ({
  original_path: path,
  file_name: path.split("/").pop()!,
  size_bytes: Math.round(kilobytes * 1024),
  backed_up_at: hoursAgo(hours),
  version,
});
/** With &backups=protected the background service keeps them. */
const isProtected = asked.get("backups") === "protected";
const entries =
  asked.get("list") === "empty"
    ? []
    : [
        entry(`${home}/Studio/Business plan.docx`, 1, 700, 388.1),
        entry(`${home}/Studio/Business plan.docx`, 2, 100, 410.8),
        entry(`${home}/Clients/Clients 2025.numbers`, 1, 900, 871.6),
        entry(`${home}/Clients/Clients 2025.numbers`, 2, 300, 918),
      ];

function keep(path: string): BackupEntry {
  const last = Math.max(
    0,
    ...entries.filter((each) => each.original_path === path).map((each) => each.version),
  );
  const kept = entry(path, last + 1, 0, 412.3);
  entries.push(kept);
  return kept;
}

export const answers: BackupCommands = {
  backup_file: ({ path }) => keep(path),
  list_backups: () => entries,
  get_backup_stats: () => ({
    total_files: new Set(entries.map((each) => each.original_path)).size,
    total_versions: entries.length,
    total_size_bytes: entries.reduce((sum, each) => sum + each.size_bytes, 0),
    max_versions: 5,
    protected: isProtected,
    all_kept_for_days: isProtected ? 7 : 0,
    not_moved: isProtected ? 2 : 0,
  }),
  restore_backup: ({ originalPath, version }) => ({
    version,
    kept_as: keep(originalPath).version,
    kept_new: true,
    removed: null,
    unchanged: false,
    could_not_keep: null,
    not_kept: false,
  }),
  delete_backup_version({ originalPath, version }) {
    const at = entries.findIndex((each) => each.original_path === originalPath && each.version === version);
    if (at >= 0) entries.splice(at, 1);
  },
};
