/** How this computer stands with the company, or the person's own workspace, that it reports to. */
export interface FleetStatus {
  enrolled: boolean;
  organization: string | null;
  last_report_at: string | null;
  last_error: string | null;
  /** What a member shares, one entry an item; also there for those who might join. */
  shared: string[];
  /** Null while this computer is no member. */
  programs_shared: boolean | null;
  /** The workspace is the person's own. */
  own: boolean;
  /** Whether the person was told that the console sees What's Watching; null where it doesn't. */
  watching_told: boolean | null;
}

export interface FleetCommands {
  fleet_status(): FleetStatus;
}

declare module "../call" {
  interface Commands extends FleetCommands {}
}
