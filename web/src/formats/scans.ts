import type { ScanHistoryEntry, ScanScheduleView } from "../core/features/scans";
import { showDate, showTime } from "./dates";
import { showDuration } from "./duration";
import { counted, showCount } from "./numbers";

const NAMES: Record<string, string> = {
  quick: "Quick Scan",
  full: "Full Scan",
  custom: "Custom Scan",
  scheduled: "Scheduled Scan",
  recheck: "Second check",
  usb: "USB Scan",
};

export function scanName(type: string | null): string {
  return NAMES[type ?? ""] ?? "Scan";
}

/** "18,204 files in 2m 14s" */
export function showExtent({
  files_scanned,
  duration,
}: Pick<ScanHistoryEntry, "files_scanned" | "duration">) {
  return `${counted(files_scanned, "file")} in ${showDuration(duration)}`;
}

/** What came of a scan: "No threats", "2 threats", "Nothing was checked", or why it has no end. */
export function showOutcome(scan: ScanHistoryEntry): string {
  if (scan.status === "checking") return "Checking…";
  if (scan.threats_found > 0) return counted(scan.threats_found, "threat");
  if (scan.status === "stopped") return "Stopped";
  if (scan.status === "drive_removed") return "Drive removed";
  if (scan.files_scanned === 0) return "Nothing was checked";
  return scan.not_checked > 0 ? `No threats, ${showCount(scan.not_checked)} not read` : "No threats";
}

export const WEEKDAYS = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
const MONDAY = 1;

export function weekday({ day_of_week }: Pick<ScanScheduleView, "day_of_week">): number {
  return (day_of_week ?? MONDAY) % 7;
}

/** "Every Monday at 12:00 pm" */
export function showRhythm(schedule: ScanScheduleView): string {
  const days = {
    daily: "Every day",
    weekly: `Every ${WEEKDAYS[weekday(schedule)]}`,
    monthly: "On the 1st of every month",
  };
  const [hours, minutes] = schedule.time.split(":").map(Number);
  return `${days[schedule.frequency]} at ${showTime(new Date(2000, 0, 1, hours, minutes))}`;
}

/** "next on 10-Mar-2025" */
export function showNextRun({ owed, next_run }: ScanScheduleView): string {
  if (owed) return "due now";
  return next_run ? `next on ${showDate(next_run)}` : "no next run";
}
