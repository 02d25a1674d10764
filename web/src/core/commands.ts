// The one road to the core. Every command and event that the pages use stands here with its arguments and answer.

import type {
  ActivityEntry,
  AppStats,
  Detection,
  Exclusion,
  FoundFile,
  IntegrityReport,
  ModuleCoverage,
  PageProblem,
  PlatformInfo,
  ProtectionStatus,
  QuarantineItem,
  ScanHistoryEntry,
  ScanProgress,
  ScanSchedule,
  ScanScheduleView,
  StartupStatus,
  SystemHealth,
  UserProfile,
} from "./records";

interface Commands {
  startup_status(): StartupStatus;
  platform_info(): PlatformInfo;
  take_pending_page(): string | null;
  report_problems(args: { problems: PageProblem[] }): void;
  show_notification(args: { title: string; body: string; page: string | null }): void;

  get_settings(): Record<string, string>;
  set_setting(args: { key: string; value: string }): void;
  get_gaming_mode(): boolean;
  set_gaming_mode(args: { enabled: boolean }): void;
  get_autostart_enabled(): boolean;
  set_autostart_enabled(args: { enabled: boolean }): void;

  get_protection_status(): ProtectionStatus;
  toggle_protection_module(args: { moduleId: string; enabled: boolean }): ProtectionStatus;
  toggle_real_time_protection(args: { enabled: boolean }): ProtectionStatus;
  get_module_coverage(): ModuleCoverage[];
  /** Asks the cloud service about its threat database. Gives how many threats it knows, in words. */
  update_definitions(): string;
  verify_integrity(): IntegrityReport;
  open_mac_settings(args: { page: "firewall" | "full_disk_access" | "files_and_folders" }): void;
  get_ai_engine_status(): { loaded: boolean };

  start_scan(args: { scanType: "quick" | "full" }): string;
  /** Lets people choose a folder. Gives null when they chose none. */
  start_custom_scan(): string | null;
  /** Gives how many files are being checked again; with 0 no scan starts. */
  recheck_findings(): number;
  get_scan_progress(): ScanProgress;
  pause_scan(): void;
  resume_scan(): void;
  cancel_scan(): void;
  get_scan_history(args: { limit: number }): ScanHistoryEntry[];
  get_scan_schedule(): ScanScheduleView;
  set_scan_schedule(args: { config: ScanSchedule }): void;

  trust_reported_threat(args: { threatId: string }): Exclusion;
  /** Gives with the exclusion the ids of all findings that it settled. */
  exclude_reported_threat_folder(args: { threatId: string }): { exclusion: Exclusion; cleared: string[] };
  quarantine_reported_threat(args: { threatId: string }): QuarantineItem;

  get_quarantine_items(): QuarantineItem[];
  restore_quarantine_item(args: { itemId: string }): void;
  delete_quarantine_item(args: { itemId: string }): void;
  get_findings(args: { limit: number }): FoundFile[];
  get_detection_history(args: { limit: number }): Detection[];
  mark_detection_reviewed(args: { id: string }): void;
  open_folder(args: { kind: "quarantine" | "detection" | "exclusion"; id: string }): void;

  list_exclusions(): Exclusion[];
  /** Lets people choose a folder. Gives null when they chose none. */
  add_excluded_folder(): Exclusion | null;
  remove_exclusion(args: { id: string }): void;
  carried_over_exclusions(): Exclusion[];
  keep_carried_over_exclusions(): number;
  forget_carried_over_exclusions(): void;

  /** Whether somebody is signed in. */
  auth_check(): boolean;
  get_user_profile(): UserProfile | null;
  /** Waits until people have signed in through their browser. */
  sign_in(): UserProfile;
  sign_in_cancel(): void;
  auth_logout(): void;
  open_account_page(): void;

  get_app_version(): string;
  get_app_stats(): AppStats;
  get_activity_log(args: { limit: number }): ActivityEntry[];
  get_system_health(): SystemHealth;

  "plugin:window|minimize"(args: { label: string }): void;
  "plugin:window|toggle_maximize"(args: { label: string }): void;
  "plugin:window|close"(args: { label: string }): void;
  "plugin:window|start_dragging"(args: { label: string }): void;
}

interface Events {
  /** A page that something outside the window asks for. */
  "app://open-page": string;
  /** Whether the window has the focus. */
  "window://focus": boolean;
}

declare global {
  interface Window {
    /** Put there by the window before any script runs. */
    core: {
      invoke(command: string, args?: object): Promise<unknown>;
      listen(event: string, handler: (payload: unknown) => void): () => void;
    };
  }
}

/** Carries out a command of the core. Rejects with the error's text. */
export async function invoke<Name extends keyof Commands>(
  command: Name,
  ...args: Parameters<Commands[Name]>
): Promise<ReturnType<Commands[Name]>> {
  return (await window.core.invoke(command, args[0])) as ReturnType<Commands[Name]>;
}

/** Hears of an event until the returned function is called. */
export function listen<Name extends keyof Events>(
  event: Name,
  handler: (payload: Events[Name]) => void,
): () => void {
  return window.core.listen(event, handler as (payload: unknown) => void);
}

/** Asks something of the window itself. A request that fails is dropped. */
export function askWindow(request: "minimize" | "toggle_maximize" | "close" | "start_dragging") {
  invoke(`plugin:window|${request}`, { label: "main" }).catch(() => {});
}

/** What to show of a caught error. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
