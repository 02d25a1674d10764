import { counted, showCount } from "../../formats/numbers";
import { showAge } from "../../formats/dates";
import { scanName, showExtent } from "../../formats/scans";
import { isRunning, type ScanResult, type ScanState } from "../../stores/scan";
import type { StandingFinding } from "../../stores/scanFindings";

const WHY_NOTHING =
  "The folders are empty, excluded or can't be read, or hold only kinds of file that this scan leaves out.";

/** A scan's result with its findings as they stand now. */
export type StandingResult = Omit<ScanResult, "findings"> & { findings: StandingFinding[] };

/** The news of a scan's result: one sentence, and what is behind it. `waiting` are the files that wait for a decision,
 * whoever found them. */
export function tellResult(
  result: StandingResult,
  stopped: boolean,
  waiting: number,
): { title: string; text: string } {
  const { findings, filesScanned, notChecked } = result;
  const age = showAge(result.completedAt);
  const name = age === "just now" ? scanName(result.scanType) : `${scanName(result.scanType)} ${age}`;
  const extent = showExtent({ files_scanned: filesScanned, duration: result.duration });
  // "The Second check checked" would stumble.
  const verb = result.scanType === "recheck" ? "covered" : "checked";
  const checked = `The ${name} ${stopped ? "had " : ""}${verb} ${extent}`;
  const found = findings.length > 0 ? ` and found ${counted(findings.length, "threat")}` : "";
  const known = findings.filter(
    ({ state, verdict }) => state === "quarantined" && verdict === "malicious",
  ).length;
  const held =
    known > 0 && known < findings.length
      ? ` ${showCount(known)} of them ${known === 1 ? "is" : "are"} known and went to quarantine.`
      : "";
  const end = stopped ? " when it was stopped" : "";
  const unread = notChecked > 0 ? ` ${showCount(notChecked)} could not be looked into.` : "";
  if (!stopped && filesScanned === 0 && findings.length === 0) {
    const nothing = "Nothing was checked";
    return waiting === 0
      ? { title: nothing, text: WHY_NOTHING }
      : { title: titleOf(result, stopped, waiting), text: `${nothing}. ${WHY_NOTHING}` };
  }
  return {
    title: titleOf(result, stopped, waiting),
    text: `${checked}${found}${end}.${held}${unread}${tellOthers(result, waiting)}`,
  };
}

/** Why files wait beside the scan's own findings, if there are any. */
function tellOthers(result: StandingResult, waiting: number): string {
  const { findings, scanType, cloudUnchecked, notChecked } = result;
  const others = waiting - countOpen(findings);
  if (others <= 0) return "";
  const which = `the ${others < waiting ? "other " : ""}${others === 1 ? "file that waits" : "files that wait"}`;
  if (scanType !== "recheck") return ` Another scan or Real-Time Protection found ${which}.`;
  return cloudUnchecked > 0 && notChecked === 0
    ? ` Nothing was found in ${which}, but the threat database did not answer.`
    : "";
}

/** How many findings wait for a decision. */
export function countOpen(findings: StandingFinding[]): number {
  return findings.filter(({ state }) => state === "needs_action").length;
}

function titleOf(result: StandingResult, stopped: boolean, waiting: number): string {
  const { findings, notChecked, scanType } = result;
  const quarantined = findings.filter(({ state }) => state === "quarantined").length;
  if (waiting > 0) return `${counted(waiting, "file waits", "files wait")} for your decision`;
  if (stopped) return `The ${scanName(scanType)} was stopped`;
  if (findings.length === 0)
    return notChecked > 0 ? "No threats in the files it could read" : "No threats found";
  if (quarantined === findings.length)
    return `${counted(quarantined, "threat was", "threats were")} moved to quarantine`;
  return "Nothing waits for your decision";
}

/** What screen readers say when the scan's state changes. */
export function tell(state: ScanState, result: StandingResult | null, waiting: number): string {
  const name = scanName(state.scanType);
  const found = state.threatsFound.length;
  const threats = found > 0 ? ` ${counted(found, "threat")} found.` : "";
  if (isRunning(state)) return `${name} ${state.status === "paused" ? "paused" : "running"}.${threats}`;
  if (state.status === "idle" || !result) return "";
  return tellResult(result, state.status === "cancelled", waiting).title;
}
