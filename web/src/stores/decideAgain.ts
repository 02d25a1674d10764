import { isRunning, scan, type ScanState } from "./scan";

export type Decision = "quarantine" | "trust" | "exclude";

export interface Outcome {
  done: boolean;
  text: string;
  /** The file is no longer among those that wait for a decision. */
  settled?: true;
}

const LONGEST_CHECK_MS = 120_000;

const CARRIED_OUT: Record<Decision, { carryOut(id: string): Promise<void>; text: string }> = {
  quarantine: { carryOut: scan.quarantine, text: "Quarantined. It can be restored from Quarantine." },
  trust: { carryOut: scan.trust, text: "Marked safe. It will not be flagged again unless it changes." },
  exclude: { carryOut: scan.excludeFolder, text: "Its folder is excluded from scans." },
};

/** Decides about a file that an earlier scan found. The core knows only the latest scan's findings, so the files that
 * wait are checked once more before. */
export async function decideAgain(path: string, decision: Decision): Promise<Outcome> {
  if (isBusy(scan.get())) return failed("A scan is running. Try again when it has finished.");

  const before = scan.get().lastScanResult;
  await scan.start("recheck");
  const { error } = scan.get();
  if (error !== null) return failed(error);
  if (!(await scanEnded())) return failed("Still checking. The result will be on the Scan page.");

  const { lastScanResult: result, status } = scan.get();
  if (!result || result === before) return settled("Nothing to decide: it is no longer waiting.");
  if (status === "cancelled") return failed("The check was stopped before it finished.");
  const finding = result.findings.find((each) => each.path === path);
  if (!finding) return settled("Checked again: not flagged any more. It is clean now, or it has gone.");
  if (finding.action === "quarantined") return done("Quarantined: it is now known to be harmful.");
  if (!finding.reviewable) return failed("It is still flagged. Decide on the Scan page.");

  const { carryOut, text } = CARRIED_OUT[decision];
  await carryOut(finding.id);
  const refused = scan.get().threatErrors[finding.id];
  return refused === undefined ? done(text) : failed(refused);
}

const done = (text: string): Outcome => ({ done: true, text });
const settled = (text: string): Outcome => ({ done: true, text, settled: true });
const failed = (text: string): Outcome => ({ done: false, text });

function isBusy(state: ScanState): boolean {
  return state.starting || isRunning(state);
}

/** Waits for the end of the scan. Gives false when that takes too long. */
function scanEnded(): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (ended: boolean) => {
      clearTimeout(timer);
      leave();
      resolve(ended);
    };
    const timer = setTimeout(() => end(false), LONGEST_CHECK_MS);
    const look = () => {
      if (!isBusy(scan.get())) end(true);
    };
    const leave = scan.subscribe(look);
    look();
  });
}
