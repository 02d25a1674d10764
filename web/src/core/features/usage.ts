export type Period = "today" | "yesterday" | "week" | "month";
export type AppKind = "program" | "store_app" | "service" | "windows";

export interface UsageStatus {
  /** Whether this system can be counted on at all. */
  supported: boolean;
  counting: boolean;
  since: string | null;
  has_data: boolean;
}

/** What became of the time of an hour, a day or a period. */
export interface Times {
  in_use_ms: number;
  idle_ms: number;
  screen_off_ms: number;
  locked_ms: number;
  away_ms: number;
  asleep_ms: number;
  not_running_ms: number;
}

/** An hour or a day. */
export interface Bar {
  start: string;
  /** Whether anything is known of it. */
  counted: boolean;
  times: Times;
}

export interface AppUsage {
  id: string;
  name: string;
  kind: AppKind;
  service: string | null;
  windows_part: boolean;
  front_ms: number;
  in_use_ms: number;
  cpu_ms: number;
  cpu_bg_ms: number;
  memory_avg: number | null;
  memory_peak: number | null;
  read_bytes: number;
  written_bytes: number;
  net_down: number;
  net_up: number;
  has_folder: boolean;
  running: { pid: number; name: string; started_at: number } | null;
  /** Why it may not be needed. */
  to_check: { why: "windows" | "counted"; last_opened: string | null } | null;
}

export interface UsageReport {
  supported: boolean;
  counting: boolean;
  since: string | null;
  range: Period;
  by: "hour" | "day";
  bars: Bar[];
  totals: Times;
  first_use: string | null;
  last_use: string | null;
  apps: AppUsage[];
  internet_from: string | null;
}

export interface BatteryView {
  /** Whether the system told anything; if not, why. */
  said: boolean;
  why: string | null;
  read_at: string | null;
  from: string | null;
  on_battery: boolean;
  /** Shares from 0 to 1. */
  apps: { id: string; name: string; kind: AppKind; whose: "you" | "windows"; share: number }[];
  screen_share: number | null;
}

export interface UsageCommands {
  usage_status(): UsageStatus;
  usage_start(): UsageStatus;
  usage_stop(): UsageStatus;
  usage_delete(): UsageStatus;
  usage_report(args: { range: Period }): UsageReport;
  usage_battery(args: { range: Period }): BatteryView;
}

declare module "../call" {
  interface Commands extends UsageCommands {}
}
