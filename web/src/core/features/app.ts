export interface StartupStatus {
  ready: boolean;
  failed: string | null;
}

export interface PlatformInfo {
  os: "macos" | "windows" | "linux";
  arch: string;
}

/** Something that went wrong in the pages, grouped with its repeats. */
export interface PageProblem {
  kind: "script" | "promise" | "screen" | "scan_not_answering" | "scan_answer_back";
  level?: "warning";
  message: string;
  detail: string | null;
  screen: string;
  count: number;
  context?: Record<string, string | number | boolean>;
}

/** Something that the program did for the person. */
export interface ActivityEntry {
  id: string;
  /** A dotted word: "file.deleted". */
  kind: string;
  status: string;
  done: boolean;
  message: string;
  at: string;
}

export interface AppStats {
  threats_blocked: number;
  malware_detected: number;
  scans_completed: number;
  files_monitored: number;
}

/** What lists things whose folder can be opened. */
export type ListedKind =
  | "backup"
  | "detection"
  | "disk"
  | "duplicate_files"
  | "exclusion"
  | "firewall"
  | "large_files"
  | "quarantine"
  | "startup"
  | "usage"
  | "watching";

export interface AppCommands {
  startup_status(): StartupStatus;
  platform_info(): PlatformInfo;
  has_cloud_service(): boolean;
  take_pending_page(): string | null;
  report_problems(args: { problems: PageProblem[] }): void;
  show_notification(args: { title: string; body: string; page: string | null }): void;
  open_folder(args: { kind: ListedKind; id: string }): void;
  get_app_version(): string;
  get_app_stats(): AppStats;
  get_activity_log(args: { limit: number }): ActivityEntry[];
}

declare module "../call" {
  interface Commands extends AppCommands {}
}
