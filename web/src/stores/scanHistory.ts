import { invoke } from "../core/call";
import type { ScanHistoryEntry } from "../core/features/scans";
import { createAnswer } from "./answer";

const FULL_SCAN_EVERY_MS = 30 * 24 * 60 * 60 * 1000;

/** Past scans, newest first. */
export const scanHistory = createAnswer(() => invoke("get_scan_history", { limit: 500 }));

/** The last scan, or the last one of a type, that came to its end. */
export function lastScan(scans: ScanHistoryEntry[], type?: string): ScanHistoryEntry | undefined {
  return scans.find(
    ({ scan_type, status }) => (!type || scan_type === type) && (status === "completed" || status === ""),
  );
}

/** Whether it is time for a full scan: none was completed, or the last one is more than 30 days ago. */
export function fullScanIsDue(scans: ScanHistoryEntry[]): boolean {
  const last = lastScan(scans, "full");
  return !last || Date.now() - Date.parse(last.completed_at) > FULL_SCAN_EVERY_MS;
}
