import type { ScanProgress } from "../core/features/scans";

/** A threat that a scan found, and what became of it. */
export interface Finding {
  id: string;
  name: string;
  path: string;
  severity: string;
  threatType: string;
  detectedAt: string;
  verdict: string;
  /** "ignored": marked safe, or its folder was excluded. */
  action: "pending" | "quarantined" | "ignored";
  /** Whether it waits for a decision. */
  reviewable: boolean;
}

export type Decisions = Map<string, "quarantined" | "ignored">;

/** The findings of an answer. What people decided stands, also against an answer from before it. The list and its
 * findings stay the same objects while nothing changes: thousands of them are not drawn again four times a second. */
export function findingsOf(progress: ScanProgress, before: Finding[], decisions: Decisions): Finding[] {
  const quarantined = new Set(progress.quarantined_ids);
  const reviewable = new Set(progress.reviewable_ids);
  const findings = progress.threats.map((threat, at): Finding => {
    const action = decisions.get(threat.id) ?? (quarantined.has(threat.id) ? "quarantined" : "pending");
    const open = action === "pending" && reviewable.has(threat.id);
    const known = before[at];
    if (known?.id === threat.id && known.action === action && known.reviewable === open) return known;
    const { id, name, path, severity, verdict } = threat;
    return {
      id,
      name,
      path,
      severity,
      threatType: threat.threat_type,
      detectedAt: threat.detected_at,
      verdict,
      action,
      reviewable: open,
    };
  });
  const same = findings.length === before.length && findings.every((finding, at) => finding === before[at]);
  return same ? before : findings;
}

/** The findings after the decisions about some of them. */
export function decided(findings: Finding[], decisions: Decisions): Finding[] {
  return findings.map((finding) => {
    const action = decisions.get(finding.id);
    return action && action !== finding.action ? { ...finding, action, reviewable: false } : finding;
  });
}
