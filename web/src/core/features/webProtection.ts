/** A site that did not open, and why. */
export interface StoppedSite {
  host: string;
  /** "test" for the test site, "listed" for one that is known; any other imitates a well-known name. */
  why: string;
  category?: string | null;
  brand?: string | null;
  words?: string[];
  sign?: string | null;
  times: number;
  last_at: string;
}

export interface WebProtectionStatus {
  /** "on", "off" or "test". */
  mode: string;
  /** Whether this computer asks the filter. */
  pointed: boolean;
  pointing_error: string | null;
  /** What the company decided; null where it leaves that to the person. */
  company: boolean | null;
  stopped: { sites: StoppedSite[]; total: number };
  allowed_here: string[];
  /** Whose names are watched for, beside those of every edition. */
  brands: string | null;
  list_size: number;
}

export interface WebProtectionView {
  /** Whether the background service is there, which does the work. */
  available: boolean;
  status: WebProtectionStatus | null;
  /** Browsers that look names up by themselves. */
  goes_past: { browser: string; settings: string }[];
}

export type CheckAnswer = "works" | "passed" | "offline";

export interface WebProtectionCommands {
  web_protection_status(): WebProtectionView;
  set_web_protection(args: { on: boolean }): unknown;
  check_web_protection(): CheckAnswer;
  open_web_test_site(): void;
  report_safe_site(args: { host: string }): void;
  allow_web_site(args: { host: string; allow: boolean }): void;
  forget_stopped_sites(): void;
}

declare module "../call" {
  interface Commands extends WebProtectionCommands {}
}
