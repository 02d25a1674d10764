/** A known data breach that holds the address of the signed-in person's account. */
export interface Breach {
  /** Its name, which tells it from the others. */
  id: string;
  /** A day. */
  date: string | null;
  domain: string | null;
  /** The kinds of data. */
  exposed: string[];
  records: number | null;
  description: string | null;
  password_risk: string | null;
  verified: boolean;
  found_at: string | null;
}

export interface BreachStatus {
  /** "signed_out", "off", "no_email", "waiting" or "checked". A newer service may know more. */
  state: string;
  email: string | null;
  checked_at: string | null;
  next_check_at: string | null;
  can_check_now: boolean;
  breaches: Breach[];
  /** Who supplies the breach data. */
  source: { name: string; url: string } | null;
}

export interface BreachCommands {
  breach_watch_status(): BreachStatus;
  /** The message is the service's own. */
  breach_watch_check_now(): { status: BreachStatus; message: string | null };
}

declare module "../call" {
  interface Commands extends BreachCommands {}
}
