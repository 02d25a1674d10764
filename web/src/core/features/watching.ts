export type Area = "management" | "traffic" | "certificates" | "browsers" | "remote_access" | "this_app";
export type Verdict = "not_safe" | "check" | "safe";
export type LeftoverKind =
  | "startup"
  | "task"
  | "service"
  | "proxy"
  | "environment"
  | "browser_policy"
  | "installed_entry"
  | "certificate";

/** How something can be taken away: as the person, by an administrator, by closing it, or not at all. */
export type Removal = { by: "here" | "admin" | "close" } | { by: "no"; why: string };

/** Something that can see what is done online, or steer this computer. */
export interface Watcher {
  id: string;
  area: Area;
  verdict: Verdict;
  title: string;
  detail: string;
  can: string;
  why: string;
  /** The person said so. */
  known: boolean;
  path?: string;
  removal?: Removal;
}

/** A setting that still points at a program which is gone. */
export interface Leftover {
  id: string;
  kind: LeftoverKind;
  title: string;
  detail: string;
  effect: string;
  scope: "user" | "computer";
  removal: Removal;
  path?: string;
}

export interface WatchReport {
  checked_at: string;
  watchers: Watcher[];
  leftovers: Leftover[];
  not_read: string[];
  supported: boolean;
}

export interface RemovedItem {
  id: string;
  kind: LeftoverKind;
  title: string;
  detail: string;
  removed_at: string;
  undo: Removal;
  /** It could still watch this computer then. */
  watching?: boolean;
}

export interface Removing {
  removed: RemovedItem[];
  not_removed: { id: string; why: string }[];
}

export interface WatchingCommands {
  look_at_watchers(): WatchReport;
  set_watcher_known(args: { id: string; knownNow: boolean }): void;
  /** Answers with a sentence for the person. */
  close_watcher(args: { id: string }): string;
  remove_watchers(args: { ids: string[] }): Removing;
  remove_leftovers(args: { ids: string[] }): Removing;
  removed_leftovers(): RemovedItem[];
  undo_leftover_removal(args: { id: string }): RemovedItem;
}

declare module "../call" {
  interface Commands extends WatchingCommands {}
}
