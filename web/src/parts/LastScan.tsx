import type { ScanHistoryEntry } from "../core/features/scans";
import { useStore } from "../core/store";
import { showAge } from "../formats/dates";
import { counted } from "../formats/numbers";
import { fullScanIsDue, lastScan, scanHistory } from "../stores/scanHistory";

/** A sentence on the last scan, and on a full one that is due. Nothing before the history has come. */
export function LastScan() {
  const scans = useStore(scanHistory, (state) => state.value);
  return scans && tell(scans);
}

function tell(scans: ScanHistoryEntry[]): string {
  const last = lastScan(scans);
  const due = fullScanIsDue(scans) ? " A Full Scan is due." : "";
  if (!last) return `No scan has come to its end yet.${due}`;
  if (last.files_scanned === 0) return `The last scan, ${showAge(last.started_at)}, checked nothing.${due}`;
  const none = last.not_checked > 0 ? "no threats in the files it could read" : "no threats";
  const found = last.threats_found > 0 ? counted(last.threats_found, "threat") : none;
  return `The last scan, ${showAge(last.started_at)}, found ${found}.${due}`;
}
