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

/** A company's console was told to take this person's computer in. */
export interface Invitation {
  organization: string;
  /** It is the person's own workspace. */
  own: boolean;
  /** Whether to ask over every page. */
  prompt: boolean;
  /** The person said no on this computer. */
  declined: boolean;
}

export interface FleetCommands {
  fleet_status(): FleetStatus;
  fleet_report_now(): void;
  fleet_enroll(args: { enrollmentKey: string }): FleetStatus;
  fleet_invitation(): Invitation | null;
  fleet_join_invitation(): FleetStatus;
  fleet_decline_invitation(args: { organization: string }): void;
  fleet_share_programs(args: { share: boolean }): FleetStatus;
  fleet_watching_told(): FleetStatus;
  fleet_leave(): FleetStatus;
}

declare module "../call" {
  interface Commands extends FleetCommands {}
}
