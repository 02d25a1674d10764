/** One kept version of one file. */
export interface BackupEntry {
  original_path: string;
  file_name: string;
  size_bytes: number;
  backed_up_at: string;
  version: number;
}

export interface BackupStats {
  total_files: number;
  total_versions: number;
  total_size_bytes: number;
  max_versions: number;
  /** Whether the protection service has them. */
  protected: boolean;
  /** 0 where versions are limited by their number alone. */
  all_kept_for_days: number;
  /** Versions in the person's own folder that could not be moved to the service yet. */
  not_moved: number;
}

export interface RestoreOutcome {
  version: number;
  /** The version that holds what the file held before. */
  kept_as: number | null;
  kept_new: boolean;
  /** The version that made room for it. */
  removed: number | null;
  unchanged: boolean;
  /** Then nothing was restored. */
  could_not_keep: string | null;
  not_kept: boolean;
}

export interface BackupCommands {
  backup_file(args: { path: string }): BackupEntry;
  list_backups(): BackupEntry[];
  get_backup_stats(): BackupStats;
  restore_backup(args: { originalPath: string; version: number; keepCurrent?: boolean }): RestoreOutcome;
  delete_backup_version(args: { originalPath: string; version: number }): void;
}

declare module "../call" {
  interface Commands extends BackupCommands {}
}
