/** How serious a verdict is, of a website as of the computer's parts. */
export type HealthStatus = "ok" | "not_available" | "warning" | "failing";

/** Where a person goes to mend what was found. */
export type WebsitePlace = "date_time" | "proxy" | "windows_update" | "sign_in";

export interface WebsiteVerdict {
  /** The host, with its port when that is not 443. */
  site: string;
  /** A word such as "clock" or "website". */
  cause: string;
  status: HealthStatus;
  title: string;
  why: string;
  steps: string[];
  /** What was seen, each as a label and its value. */
  facts: [label: string, value: string][];
  place: WebsitePlace | null;
}

export interface WebsiteCheckCommands {
  /** Takes up to half a minute. Fails with a sentence for the person when the text is no website's address. */
  check_website(args: { address: string }): WebsiteVerdict;
  open_for_website(args: { place: WebsitePlace }): void;
}

declare module "../call" {
  interface Commands extends WebsiteCheckCommands {}
}
