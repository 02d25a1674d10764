export type UpdatePhase =
  "idle" | "checking" | "up_to_date" | "available" | "downloading" | "ready" | "error" | "managed_by_store";

/** Where the program stands with its own update. */
export interface UpdateStatus {
  phase: UpdatePhase;
  current_version: string;
  /** What is offered, also while it is fetched and once it is ready. */
  available: { version: string; date: string | null; notes: string | null } | null;
  /** Percent of the download. */
  progress: number | null;
  /** Why the last check or the last download failed. */
  error: string | null;
  /** Why this account can't install what is available, and who can. */
  blocked: string | null;
  /** That an install was begun, and the old version came back. */
  not_installed: string | null;
  last_checked_at: string | null;
  auto_check: boolean;
  /** The background service installs updates by itself. */
  service_updates: boolean;
  /** The version before the last update, until its notice was closed. */
  whats_new_from: string | null;
  whats_new_notes: string | null;
}

export interface ReleaseNote {
  version: string;
  published_at: string;
  /** As ReleaseNotes shows it. */
  notes: string;
}

export interface UpdateCommands {
  update_status(): UpdateStatus;
  update_check(): UpdateStatus;
  update_download(): UpdateStatus;
  /** Restarts the program when all went well. */
  update_install(): void;
  update_set_auto_check(args: { enabled: boolean }): UpdateStatus;
  update_dismiss_whats_new(): UpdateStatus;
  get_release_notes(): ReleaseNote[];
}

declare module "../call" {
  interface Commands extends UpdateCommands {}
  interface Events {
    "update://status": UpdateStatus;
  }
}
