/** The two searches for files, by the names that the core knows them by. */
export type FileTool = "large" | "duplicates";

/** A file that a search found. */
export interface ListedFile {
  id: string;
  path: string;
  name: string;
  folder: string;
  size_bytes: number;
  modified: string | null;
}

/** What a search could not look at, and whether it was stopped. */
export interface SearchCounts {
  looked_at: number;
  not_read: number;
  left_out: number;
  stopped: boolean;
}

export interface LargeFiles extends SearchCounts {
  root: string;
  min_bytes: number;
  /** The biggest first. */
  files: ListedFile[];
  /** How many more there are that are not listed. */
  more: number;
}

/** Files with the same content, the oldest first. */
export interface DuplicateGroup {
  id: string;
  size_bytes: number;
  files: ListedFile[];
}

export interface Duplicates extends SearchCounts {
  roots: string[];
  min_bytes: number;
  /** Those that free the most first. */
  groups: DuplicateGroup[];
  more_groups: number;
  /** There were more files than one search compares. */
  cut: boolean;
}

export interface FileSearchProgress {
  tool: FileTool;
  phase: "looking" | "comparing" | "reading";
  files: number;
  files_total: number;
  bytes_done: number;
  bytes_total: number;
  folder: string;
}

export interface Deleting {
  deleted: string[];
  not_deleted: { id: string; why: string }[];
  freed_bytes: number;
}

export interface JunkFile {
  path: string;
  size_bytes: number;
  category: string;
  file_count: number;
  folder: boolean;
}

export interface JunkCategory {
  name: string;
  file_count: number;
  size_bytes: number;
  folder_count: number;
}

export interface JunkSummary {
  total_files: number;
  total_size_bytes: number;
  /** The largest first. */
  categories: JunkCategory[];
  files: JunkFile[];
  in_use_files: number;
  in_use_bytes: number;
  in_use_folders: number;
  in_use_folder_bytes: number;
  /** What is too young to be offered. */
  recent_bytes: number;
  folders_not_checked: number;
}

/** How far a clean of junk files has got, and at last what it came to. */
export interface JunkCleaned {
  files_cleaned: number;
  bytes_freed: number;
  files_left: number;
  bytes_left: number;
}

export interface BrowserData {
  browser: string;
  cache_size_bytes: number;
  cache_paths: string[];
  found: boolean;
}

export interface BrowserCleaned {
  browser: string;
  cleaned_bytes: number;
  files_removed: number;
  files_left: number;
  bytes_left: number;
}

export interface FolderSize {
  path: string;
  name: string;
  size_bytes: number;
}

/** A drive, or with its largest folders one that was analysed. */
export interface DiskUsage {
  drive: string;
  total_bytes: number;
  used_bytes: number;
  free_bytes: number;
  usage_percent: number;
  top_folders: FolderSize[];
}

export interface CleanupCommands {
  /** Without a drive people choose a folder. Gives null when they chose none. */
  find_large_files(args: { drive: string | null; minMb: number }): LargeFiles | null;
  /** Looks in the person's own folders, or lets them choose one. Gives null when they chose none. */
  find_duplicate_files(args: { choose: boolean }): Duplicates | null;
  stop_file_search(args: { tool: FileTool }): void;
  delete_found_files(args: { tool: FileTool; ids: string[] }): Deleting;
  scan_junk(): JunkSummary;
  /** Tells how far it is with junk://progress. */
  clean_junk(args: { filePaths: string[] }): JunkCleaned;
  scan_browsers(): BrowserData[];
  clean_browser(args: { browser: string }): BrowserCleaned;
  get_disk_drives(): DiskUsage[];
  analyze_disk_usage(args: { root: string }): DiskUsage;
}

declare module "../call" {
  interface Commands extends CleanupCommands {}
  interface Events {
    "files://progress": FileSearchProgress;
    "junk://progress": JunkCleaned;
  }
}
