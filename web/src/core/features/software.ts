export type AppStatus =
  | "security_update"
  | "end_of_life"
  | "update_available"
  | "newer_from_publisher"
  | "up_to_date"
  | "not_known";

/** One program, as the package manager knows it. */
export interface App {
  id: string;
  name: string;
  publisher: string | null;
  installed: string | null;
  available: string | null;
  status: AppStatus;
  for_this_user: boolean;
  keys: string[];
  advisory?: { id: number; title: string; cves: string[]; exploited: boolean; url: string | null };
  offer?: { to: string; new_major: boolean };
  ignored?: boolean;
}

/** Why a check could not read the programs. */
export type Unavailable =
  { kind: "no_winget" } | { kind: "not_windows" } | { kind: "failed"; message: string };

export interface SoftwareCheck {
  checked_at: string;
  winget: string | null;
  apps: App[];
  store_apps: number;
  unavailable: Unavailable | null;
}

/** What came of a try to update. */
export type Outcome =
  | { kind: "updated"; from: string | null; to: string; restart: boolean }
  | { kind: "already_current"; version: string | null }
  | { kind: "needs_close"; programs: string[] }
  | { kind: "failed"; reason: string; message: string; detail?: string; retry: boolean };

/** An update that was asked for. */
export interface UpdateRequest {
  package: string;
  for_this_user: boolean;
  name: string;
  from: string | null;
  to: string;
  state: "waiting" | "running" | "waiting_to_close" | "retry_later" | "gave_up" | "refused" | "updated";
  attempts: number;
  at: string;
  last: Outcome | null;
}

export interface SoftwareView {
  check: SoftwareCheck | null;
  /** The check that failed since. */
  failed: SoftwareCheck | null;
  checking: boolean;
  updates: UpdateRequest[];
}

type OneApp = { package: string; forThisUser: boolean };

export interface SoftwareCommands {
  get_software_updates(): SoftwareView;
  check_software_updates(): SoftwareView;
  update_software(args: OneApp): SoftwareView;
  update_all_software(): SoftwareView;
  ignore_software_update(args: OneApp & { ignore: boolean }): SoftwareView;
  cancel_software_update(args: OneApp): SoftwareView;
}

declare module "../call" {
  interface Commands extends SoftwareCommands {}
  interface Events {
    "software-checked": SoftwareCheck;
    /** Requests were made or dropped. */
    "software-updates-changed": null;
  }
}
