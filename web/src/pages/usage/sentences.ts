import type { AppKind, AppUsage, Times } from "../../core/features/usage";

/** What the page is for. */
export const ABOUT =
  "How long you use each app, and what every program uses, in front or in the background. Counted on this " +
  "computer and kept here: nothing is sent anywhere.";

const KINDS: Record<AppKind, string> = {
  program: "Program",
  store_app: "Microsoft Store app",
  service: "Windows service",
  windows: "Windows",
};

/** "Program", or "Windows service: WSearch" */
export function showKind({ kind, service }: AppUsage): string {
  return service ? `${KINDS[kind]}: ${service}` : KINDS[kind];
}

export function notCounted({ locked_ms, away_ms, asleep_ms, not_running_ms }: Times): number {
  return locked_ms + away_ms + asleep_ms + not_running_ms;
}

const MINUTE_MS = 60_000;

/** Why time was not counted, the longest first. */
export function whyNotCounted({ locked_ms, away_ms, asleep_ms, not_running_ms }: Times): string {
  const reasons: [number, string][] = [
    [not_running_ms, "Quelvane was not running"],
    [asleep_ms, "asleep"],
    [locked_ms, "locked"],
    [away_ms, "someone else signed in, or disconnected"],
  ];
  return reasons
    .filter(([time]) => time >= MINUTE_MS)
    .sort(([a], [b]) => b - a)
    .map(([, reason]) => reason)
    .join(", ");
}

export const internetOf = ({ net_down, net_up }: AppUsage) => net_down + net_up;
