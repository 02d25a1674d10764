/** How busy and how full the computer is. */
export interface SystemHealth {
  cpu_usage: number;
  cpu_window_secs: number;
  memory_usage: number;
  memory_total_gb: number;
  memory_used_gb: number;
  disk_usage: number;
  disk_total_gb: number;
  disk_used_gb: number;
  disk_drive: string;
  disk_total_bytes: number;
  disk_used_bytes: number;
}

export interface MemoryInfo {
  total_bytes: number;
  used_bytes: number;
  usage_percent: number;
}

/** `pid`, `name` and `started_at` together tell a process from others. */
export interface ProcessInfo {
  name: string;
  pid: number;
  /** Of all processors together. */
  cpu_percent: number;
  memory_bytes: number;
  /** Seconds since 1970. */
  started_at: number;
  can_end: boolean;
}

export interface SlownessDiagnostics {
  cpu_usage_percent: number;
  memory_usage_percent: number;
  memory_total_bytes: number;
  memory_used_bytes: number;
  /** Those that need most first. */
  top_cpu_processes: ProcessInfo[];
  top_memory_processes: ProcessInfo[];
  startup_count: number;
  issues: string[];
}

export interface EndProcessOutcome {
  status: "ended" | "gone" | "changed" | "protected" | "refused";
  message: string;
}

/** `scope` and `name` together tell one from others. */
export interface StartupItem {
  name: string;
  display_name: string;
  path: string;
  arguments: string;
  enabled: boolean;
  publisher: string;
  scope: "user" | "computer";
  /** Quelvane itself. */
  own: boolean;
}

export type QuickFix = "graphics_driver" | "dns_cache" | "explorer";

export interface QuickFixOutcome {
  action: QuickFix;
  status: string;
  done: boolean;
  message: string;
}

export interface ShortcutSetting {
  action: QuickFix;
  shortcut: string | null;
  active: boolean;
  problem: string | null;
}

export interface InstalledProgram {
  name: string;
  version: string | null;
  publisher: string | null;
  installed_on: string | null;
  size_bytes: number | null;
  last_opened: string | null;
  for_this_user: boolean;
  key?: string;
}

export interface WindowsUpdateInfo {
  last_check: string;
  pending_updates: { title: string; kb_id: string; severity: string }[];
  status: string;
}

export interface DriverInfo {
  name: string;
  provider: string;
  version: string;
  date: string;
  status: string;
  category: string;
}

export interface DriverUpdates {
  status: "ok" | "timeout" | "error";
  updates: { title: string; category: string; model: string; manufacturer: string; date: string }[];
}

/** What a removed program left in the system's list. */
export interface RegistryOrphan {
  key_path: string;
  name: string;
  issue: string;
}

export interface BackupStatusInfo {
  files_backed_up: number;
  versions: number;
  total_size_bytes: number;
  latest_backup_at: string | null;
  /** Whether everything could be counted. */
  complete: boolean;
  restore_points_status: "listed" | "admin_only" | "failed";
  restore_points: { description: string; creation_time: string; sequence_number: number }[];
}

export interface PerformanceCommands {
  get_system_health(): SystemHealth;
  get_memory_info(): MemoryInfo;
  diagnose_slowness(): SlownessDiagnostics;
  end_process(args: { pid: number; name: string; startedAt: number }): EndProcessOutcome;
  get_startup_list(): StartupItem[];
  set_startup_enabled(args: { scope: string; name: string; path: string; enabled: boolean }): StartupItem[];
  open_startup_settings(): void;
  run_quick_fix(args: { action: QuickFix }): QuickFixOutcome;
  get_quick_fix_shortcuts(): ShortcutSetting[];
  set_quick_fix_shortcut(args: { action: QuickFix; shortcut: string | null }): ShortcutSetting[];
  take_quick_fix_request(): string | null;
  list_installed_programs(): InstalledProgram[];
  open_installed_apps(): void;
  check_windows_updates(): WindowsUpdateInfo;
  check_driver_updates(): DriverUpdates;
  open_driver_updates(): void;
  check_drivers(): DriverInfo[];
  scan_registry(): RegistryOrphan[];
  get_backup_status(): BackupStatusInfo;
  open_system_protection(): void;
}

declare module "../call" {
  interface Commands extends PerformanceCommands {}
  interface Events {
    /** Something outside the window asks for this quick fix. */
    "app://quick-fix": string;
    /** One was carried out without the page. */
    "app://quick-fix-done": QuickFixOutcome;
  }
}
