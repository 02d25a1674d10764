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
  /** Another account may have put the file there, and any number of them. */
  of_others?: boolean;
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
  "id" | "name" | "path" | "severity" | "threat_type" | "detected_at" | "action" | "source" | "of_others"
> {
  state:
    "quarantined" | "needs_action" | "marked_safe" | "restored" | "gone" | "cleared" | "blocked_by_windows";
}

export interface Exclusion {
  id: string;
  kind: "folder" | "file";
  path: string;
  sha256: string | null;
  added_at: string;
}

export interface FindingsCommands {
  get_findings(args: { limit: number }): FoundFile[];
  /** The one with the id `opened` is there however old it is. */
  get_detection_history(args: { limit: number; opened?: string }): Detection[];
  mark_detection_reviewed(args: { id: string }): void;
  trust_reported_threat(args: { threatId: string }): Exclusion;
  /** Gives with the exclusion the ids of all findings that it settled. */
  exclude_reported_threat_folder(args: { threatId: string }): { exclusion: Exclusion; cleared: string[] };
  list_exclusions(): Exclusion[];
  /** Lets people choose a folder. Gives null when they chose none. */
  choose_folder_to_exclude(): string | null;
  /** Takes only the folder that was chosen last. */
  add_excluded_folder(args: { folder: string }): Exclusion | null;
  remove_exclusion(args: { id: string }): void;
  carried_over_exclusions(): Exclusion[];
  keep_carried_over_exclusions(): number;
  forget_carried_over_exclusions(): void;
}

declare module "../call" {
  interface Commands extends FindingsCommands {}
}
