import type { Detection, FoundFile } from "../core/features/findings";
import { scanName } from "./scans";

const OUTCOMES: Record<string, string> = {
  quarantined: "Quarantined",
  deleted: "Deleted",
  restored: "Restored",
  // The log has one word for a file that was marked safe and for one whose folder was excluded.
  allowed: "Allowed",
  cleared: "Found clean",
  blocked_by_windows: "Blocked by Windows",
};

export interface ToldDetection extends Detection {
  /** What became of it. */
  outcome: string;
  /** Whether its file waits for a decision. */
  waits: boolean;
}

/** Says of each line of the detection history, newest first, what became of it. Of several lines about one file only the
 * newest tells how the file stands. */
export function tellDetections(history: Detection[]): ToldDetection[] {
  const told = new Set<string>();
  return history.map((detection) => {
    const alert = detection.action === "alerted";
    const newest = !alert && !told.has(detection.path);
    if (!alert) told.add(detection.path);
    const waits = newest && detection.action === "reported" && detection.still_there === true;
    return { ...detection, waits, outcome: waits ? "Waits for a decision" : outcomeOf(detection, newest) };
  });
}

function outcomeOf({ action, review, reviewed, in_console }: Detection, newest: boolean): string {
  const settled = OUTCOMES[action];
  if (settled) return settled;
  if (reviewed) return "Reviewed";
  if (in_console) return "Waits in the console";
  if (action === "alerted") return review ? "Alert to review" : "Alert";
  return newest ? "Gone" : "Reported";
}

/** What became of a found file. Nothing while it waits for a decision. */
export function showFate({ state, action }: Pick<FoundFile, "state" | "action">): string | undefined {
  return state === "needs_action" ? undefined : (OUTCOMES[action] ?? "Gone");
}

const ALERTS: Record<string, string> = {
  ransomware: "Ransomware Alert",
  privacy: "Webcam Alert",
  "suspicious process": "Process Monitor",
};

/** Which part of the protection found it. */
export function showFinder({ source, threat_type }: Detection): string {
  if (source?.startsWith("scan:")) return scanName(source.slice("scan:".length));
  if (source === "realtime") return "Real-Time Protection";
  if (source === "usb") return "USB Guard";
  return ALERTS[threat_type.toLowerCase()] ?? "Quelvane";
}

const SEVERITIES = ["low", "medium", "high", "critical"];

/** What was found, worst first. */
export function worstFirst<Found extends { severity: string }>(found: Found[]): Found[] {
  const rank = ({ severity }: Found) => SEVERITIES.indexOf(severity.toLowerCase());
  return [...found].sort((one, other) => rank(other) - rank(one));
}
