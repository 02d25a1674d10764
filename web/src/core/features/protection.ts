import type { FindingSummary } from "./findings";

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

/** A folder that real-time protection watches. */
export interface WatchedFolder {
  folder: string;
  /** Where its links lead: by this name files are found there, and excluded. */
  place: string;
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

export interface ProtectionCommands {
  get_protection_status(): ProtectionStatus;
  toggle_protection_module(args: { moduleId: string; enabled: boolean }): ProtectionStatus;
  toggle_real_time_protection(args: { enabled: boolean }): ProtectionStatus;
  get_module_coverage(): ModuleCoverage[];
  get_watched_folders(): WatchedFolder[];
  /** Asks the cloud service about its threat database. Gives how many threats it knows, in words. */
  update_definitions(): string;
  verify_integrity(): IntegrityReport;
  open_mac_settings(args: { page: "firewall" | "full_disk_access" | "files_and_folders" }): void;
  get_ai_engine_status(): { loaded: boolean };
}

declare module "../call" {
  interface Commands extends ProtectionCommands {}
}
