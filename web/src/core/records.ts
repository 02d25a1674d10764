// What the core tells the pages: the records of its answers, as they travel.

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

/** What a module of the protection watches, and how often it found something. */
export interface ModuleCoverage {
  id: string;
  /** Folders, or kinds of devices. */
  watches: string[];
  how: string;
  alerts: number;
  last_alert: string | null;
}

/** Whether the program's own files are as they were installed. */
export interface IntegrityReport {
  checks: {
    file: string;
    expected_hash: string;
    actual_hash: string;
    status: "Ok" | "Modified" | "Missing";
  }[];
  total: number;
  passed: number;
  failed: number;
  tampered: boolean;
  /** Running programs that can look into other programs. */
  suspicious_processes: string[];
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
  kind: "script" | "promise" | "screen" | "scan_not_answering" | "scan_answer_back";
  level?: "warning";
  message: string;
  detail: string | null;
  screen: string;
  count: number;
  context?: Record<string, string | number | boolean>;
}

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

export interface QuarantineItem {
  id: string;
  file_name: string;
  original_path: string;
  threat_name: string;
  severity: string;
  quarantined_at: string;
  size: number;
}

/** A line of the detection history. */
export interface Detection {
  id: string;
  name: string;
  path: string;
  severity: string;
  threat_type: string;
  detected_at: string;
  action: string;
  source: string | null;
  /** For a reported file: whether it is still the one that was found, at its place. */
  still_there?: boolean;
  /** What it asks of people: to look at an alert, or to check the computer for a threat that left by itself. */
  review?: "alert" | "check";
  reviewed?: boolean;
  in_console?: boolean;
}

/** A file that was found to be a threat, with its newest line in the log and how it stands today. */
export interface FoundFile extends Pick<
  Detection,
  "id" | "name" | "path" | "severity" | "threat_type" | "detected_at" | "action" | "source"
> {
  state:
    "quarantined" | "needs_action" | "marked_safe" | "restored" | "gone" | "cleared" | "blocked_by_windows";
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

export interface Exclusion {
  id: string;
  kind: "folder" | "file";
  path: string;
  sha256: string | null;
  added_at: string;
}

/** The signed-in person. */
export interface UserProfile {
  user_id: string;
  name: string;
  email: string;
  /** A picture as a "data:" address, or empty. */
  avatar: string;
  provider: string;
}
