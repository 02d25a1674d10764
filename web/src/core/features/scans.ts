/** A threat that a scan or a monitor found. */
export interface ThreatInfo {
  id: string;
  name: string;
  path: string;
  severity: string;
  threat_type: string;
  detected_at: string;
  verdict: string;
}

/** The scans that people know by name. */
export type ScanType = "quick" | "full" | "custom" | "scheduled" | "recheck";
export type ScanStatus = "idle" | "scanning" | "paused" | "completed" | "cancelled";

/** The current or the last scan. */
export interface ScanProgress {
  status: ScanStatus;
  scan_type: string;
  /** Percent. */
  progress: number;
  files_scanned: number;
  current_file: string;
  threats: ThreatInfo[];
  quarantined_ids: string[];
  reviewable_ids: string[];
  /** Seconds; 0 until the scan is completed. */
  duration?: number;
  cloud_unchecked?: number;
  not_checked?: number;
  unchanged?: number;
  skipped_folders?: number;
  /** Once every file was looked at: about how many the threat database has not answered yet. */
  cloud_left?: number;
}

export interface ScanHistoryEntry {
  scan_type: string;
  started_at: string;
  /** Empty while the scan runs, and for one that never came to its end. */
  completed_at: string;
  files_scanned: number;
  threats_found: number;
  duration: number;
  not_checked: number;
  skipped_folders: number;
  status: "checking" | "completed" | "stopped" | "drive_removed" | "";
}

export interface ScanSchedule {
  enabled: boolean;
  scan_type: "quick" | "full";
  frequency: "daily" | "weekly" | "monthly";
  /** Local time: "12:00". */
  time: string;
  /** 0 is Sunday. Monday when it is not set. */
  day_of_week: number | null;
}

export interface ScanScheduleView extends ScanSchedule {
  saved: boolean;
  next_run: string | null;
  /** A run is due and has not been made yet. */
  owed: boolean;
}

export interface ScanCommands {
  start_scan(args: { scanType: "quick" | "full" }): string;
  /** Lets people choose a folder. Gives null when they chose none. */
  start_custom_scan(): string | null;
  /** Gives how many files are being checked again; with 0 no scan starts. */
  recheck_findings(): number;
  get_scan_progress(): ScanProgress;
  pause_scan(): void;
  resume_scan(): void;
  /** One that only waits for the threat database completes instead. */
  cancel_scan(): void;
  get_scan_history(args: { limit: number }): ScanHistoryEntry[];
  get_scan_schedule(): ScanScheduleView;
  set_scan_schedule(args: { config: ScanSchedule }): void;
}

declare module "../call" {
  interface Commands extends ScanCommands {}
}
