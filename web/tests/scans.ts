import type { ScanProgress, ThreatInfo } from "../src/core/features/scans";

export function threat(id: string, more: Partial<ThreatInfo> = {}): ThreatInfo {
  return {
    id,
    name: "YARA.Suspicious",
    path: `/Users/rosa/Downloads/${id}.sh`,
    severity: "high",
    threat_type: "Dropper",
    detected_at: "2025-03-07T08:00:00Z",
    verdict: "suspicious",
    ...more,
  };
}

/** An answer of get_scan_progress. Every threat waits for a decision unless it is in quarantine. */
export function progress(more: Partial<ScanProgress> = {}): ScanProgress {
  const { threats = [], quarantined_ids = [] } = more;
  return {
    status: "scanning",
    scan_type: "quick",
    progress: 10,
    files_scanned: 1200,
    current_file: "/tmp/a",
    threats,
    quarantined_ids,
    reviewable_ids: threats.map(({ id }) => id).filter((id) => !quarantined_ids.includes(id)),
    ...more,
  };
}
