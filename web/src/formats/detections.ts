import type { Detection } from "../core/records";
import { scanName } from "./scans";

const OUTCOMES: Record<string, string> = {
  quarantined: "Quarantined",
  restored: "Restored",
  allowed: "Marked safe",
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
    const { action, path, reviewed, in_console, still_there } = detection;
    const alert = action === "alerted";
    const newest = !alert && !told.has(path);
    if (!alert) told.add(path);
    const waits = newest && action === "reported" && still_there === true;
    const outcome =
      OUTCOMES[action] ??
      (waits
        ? "Waits for a decision"
        : reviewed
          ? "Reviewed"
          : in_console
            ? "Waits in the console"
            : alert
              ? "Alert"
              : newest
                ? "Gone"
                : "Reported");
    return { ...detection, outcome, waits };
  });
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
