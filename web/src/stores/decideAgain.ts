import { errorText, invoke } from "../core/call";
import type { FoundFile } from "../core/features/findings";
import type { ScanProgress, ThreatInfo } from "../core/features/scans";
import { fileKey } from "../formats/paths";
import { isKnownMalware } from "../formats/threats";
import { foundFiles } from "./foundFiles";
import { protection } from "./protection";
import { quarantine } from "./quarantine";
import { isBusy, isRunning, scan } from "./scan";
import { pollScan } from "./scanPolling";

export type Decision = "quarantine" | "trust" | "exclude";

export interface Outcome {
  done: boolean;
  text: string;
}

const LONGEST_CHECK_MS = 120_000;

const CARRIED_OUT: Record<Decision, { carryOut(id: string): Promise<void>; text: string }> = {
  quarantine: {
    carryOut: (id) => scan.quarantine([id]),
    text: "Quarantined. It can be restored from Quarantine.",
  },
  trust: { carryOut: scan.trust, text: "Marked safe. It will not be flagged again unless it changes." },
  exclude: { carryOut: scan.excludeFolder, text: "Its folder is excluded from scans." },
};

type Waiting = Pick<FoundFile, "id" | "path">;

/** Decides about a file that waits. The core takes decisions about what the latest scan found: when that did not see the
 * file, or the file has changed since, all that wait are checked once more before. */
export async function decideAgain(file: Waiting, decision: Decision): Promise<Outcome> {
  try {
    const id = open(await invoke("get_scan_progress"), file);
    if (id !== undefined) {
      const outcome = await carryOut(id, decision);
      // What was refused for another reason than a change stays open.
      if (outcome.done || open(await invoke("get_scan_progress"), file) !== undefined) return outcome;
    }
    const checked = await checkAgain();
    if (!checked) return done("Nothing to decide: it is no longer waiting.");
    // It may have another name by now.
    const named = foundFiles.get().value?.find((each) => each.id === file.id) ?? file;
    const again = open(checked, named);
    if (again === undefined) return tellMissing(checked, named);
    // People saw what was in it before, which doesn't make it safe now.
    if (id !== undefined && decision !== "quarantine")
      return failed("It has changed since it was found, and is still flagged. Decide about it as it is now.");
    return await carryOut(again, decision);
  } catch (error) {
    return failed(errorText(error));
  }
}

async function carryOut(id: string, decision: Decision): Promise<Outcome> {
  const { carryOut, text } = CARRIED_OUT[decision];
  await carryOut(id);
  const refused = scan.get().threatErrors[id];
  return refused === undefined ? done(text) : failed(refused);
}

/** What became of a file about which the check left nothing to decide. */
function tellMissing(checked: ScanProgress, file: Waiting): Outcome {
  const { threats, quarantined_ids, cloud_unchecked = 0, not_checked = 0 } = checked;
  const found = foundOf(file, threats);
  if (found && quarantined_ids.includes(found.id)) return done("Quarantined: it is now known to be harmful.");
  if (found) {
    const whoCan = isKnownMalware(found.name) ? " An administrator can delete it." : "";
    return failed(`It is still flagged. What belongs to the system stays in its place.${whoCan}`);
  }
  const waits = foundFiles.get().value?.some((each) => each.id === file.id && each.state === "needs_action");
  if (waits && cloud_unchecked > 0 && not_checked === 0)
    return failed("Nothing was found in it, but the threat database did not answer. So it still waits.");
  if (waits) return failed("It could not be checked again, so it still waits.");
  return done("Checked again: not flagged any more. It is clean now, or it has gone.");
}

/** Why files still wait about which the check left nothing to decide, for each of them. */
export function tellLeft(checked: ScanProgress): string[] {
  const waiting = foundFiles.get().value?.filter(({ state }) => state === "needs_action") ?? [];
  const left = waiting.filter((file) => open(checked, file) === undefined);
  return left.map((file) => tellMissing(checked, file).text);
}

/** The id by which the core takes a decision about a file, if the scan found it and nobody has decided. */
function open({ threats, reviewable_ids }: ScanProgress, file: Waiting): string | undefined {
  const ids = new Set(reviewable_ids);
  return foundOf(
    file,
    threats.filter(({ id }) => ids.has(id)),
  )?.id;
}

/** What a scan found at a file, under the name that it has now: under another one, nothing could be decided. */
function foundOf(file: Waiting, threats: ThreatInfo[]): ThreatInfo | undefined {
  return threats.find((threat) => fileKey(threat) === fileKey(file));
}

const done = (text: string): Outcome => ({ done: true, text });
const failed = (text: string): Outcome => ({ done: false, text });

let checking: Promise<ScanProgress | null> | null = null;

/** Checks the files that wait once more; decisions at the same time share one check. Gives its end, null when no file
 * waits. Nobody asked for it: it shows no result and notifies nobody. */
export function checkAgain(): Promise<ScanProgress | null> {
  checking ??= check().finally(() => (checking = null));
  return checking;
}

/** The same for a file that waits only now: a check that is under way doesn't know of it. */
export async function checkAnew(): Promise<ScanProgress | null> {
  await checking?.catch(() => {});
  return checkAgain();
}

async function check(): Promise<ScanProgress | null> {
  if (scan.get().starting || isBusy(scan.get()))
    throw new Error("A scan is running. Try again when it has finished.");
  // Meanwhile no other scan can start.
  scan.set({ starting: true });
  try {
    await scan.makeRoom();
    const checked = (await invoke("recheck_findings")) === 0 ? null : await checkEnded();
    if (checked?.status === "cancelled") throw new Error("The check was stopped before it finished.");
    if (checked && checked.quarantined_ids.length > 0) void quarantine.fetch();
    void protection.fetch();
    await foundFiles.fetch();
    return checked;
  } finally {
    scan.set({ starting: false });
  }
}

function checkEnded(): Promise<ScanProgress> {
  return new Promise((resolve, reject) => {
    const stop = pollScan("recheck", {
      answered(progress) {
        if (isRunning(progress)) return;
        end();
        resolve(progress);
      },
      silent() {},
    });
    const timer = setTimeout(() => {
      end();
      reject(new Error("Still checking. The result will be on the Scan page."));
    }, LONGEST_CHECK_MS);
    const end = () => {
      stop();
      clearTimeout(timer);
    };
  });
}
