// The one road to the core. Every command and event that the pages use stands here with its arguments and answer.

export interface StartupStatus {
  ready: boolean;
  failed: string | null;
}

export interface PlatformInfo {
  os: "macos" | "windows" | "linux";
  arch: string;
}

export interface FindingSummary {
  total: number;
  quarantined: number;
  needs_action: number;
  marked_safe: number;
  restored: number;
  gone: number;
  cleared: number;
  blocked_by_windows: number;
  alerts_to_review?: number;
  to_check?: number;
}

export interface ModuleStatus {
  id: string;
  name: string;
  enabled: boolean;
  status: "active" | "inactive" | "error" | "unavailable";
  note?: string;
}

export type OverallStatus =
  "protected" | "partial" | "at-risk" | "threats" | "attention" | "disabled" | "unknown";

export interface ProtectionStatus {
  overall_status: OverallStatus;
  security_score: number;
  unresolved_threats?: number;
  findings: FindingSummary | null;
  real_time_protection: boolean;
  runs_in_app?: boolean;
  definition_version: string;
  last_definition_update: string;
  known_threats?: number | null;
  modules: ModuleStatus[];
  blocked_folders?: string[];
}

export interface AppStats {
  threats_blocked: number;
  malware_detected: number;
  scans_completed: number;
  files_monitored: number;
}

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

/** Something that went wrong in the pages, grouped with its repeats. */
export interface PageProblem {
  kind: "script" | "promise" | "screen";
  level?: "warning";
  message: string;
  detail: string | null;
  screen: string;
  count: number;
  context?: Record<string, string | number | boolean>;
}

interface Commands {
  startup_status(): StartupStatus;
  platform_info(): PlatformInfo;
  take_pending_page(): string | null;
  report_problems(args: { problems: PageProblem[] }): void;

  get_settings(): Record<string, string>;
  set_setting(args: { key: string; value: string }): void;
  get_gaming_mode(): boolean;
  set_gaming_mode(args: { enabled: boolean }): void;
  get_autostart_enabled(): boolean;
  set_autostart_enabled(args: { enabled: boolean }): void;

  get_protection_status(): ProtectionStatus;
  toggle_protection_module(args: { moduleId: string; enabled: boolean }): ProtectionStatus;
  toggle_real_time_protection(args: { enabled: boolean }): ProtectionStatus;
  update_definitions(): void;
  get_ai_engine_status(): { loaded: boolean };

  get_app_version(): string;
  get_app_stats(): AppStats;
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
