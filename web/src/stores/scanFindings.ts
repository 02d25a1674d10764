import type { FoundFile } from "../core/features/findings";
import type { ScanProgress, ThreatInfo } from "../core/features/scans";
import { fileKey } from "../formats/paths";

/** A threat that a scan found, and what became of it. */
export interface Finding extends ThreatInfo {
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
    return { ...threat, action, reviewable: open };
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

/** A scan's finding with how its file stands now, as the threat log has it. */
export type StandingFinding = ThreatInfo & Pick<FoundFile, "state" | "action">;

const OWN_WORDS: Record<Finding["action"], Pick<FoundFile, "state" | "action">> = {
  pending: { state: "needs_action", action: "reported" },
  quarantined: { state: "quarantined", action: "quarantined" },
  ignored: { state: "marked_safe", action: "allowed" },
};

/** The findings as their files stand now. The list of found files knows it, whoever decided, also of one that has another
 * name by now; what isn't there yet, or is one of too many, the scan tells itself. */
export function asTheyStand(findings: Finding[], files: FoundFile[]): StandingFinding[] {
  const known = new Map(files.map((file) => [fileKey(file), file]));
  const byId = new Map(files.map((file) => [file.id, file]));
  return findings.map((finding) => {
    const file = known.get(fileKey(finding)) ?? byId.get(finding.id);
    const { path, name, severity, threat_type, state, action } =
      file && file.detected_at >= finding.detected_at ? file : { ...finding, ...OWN_WORDS[finding.action] };
    return { ...finding, path, name, severity, threat_type, state, action };
  });
}
