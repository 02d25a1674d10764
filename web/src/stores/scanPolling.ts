import { errorText, invoke } from "../core/call";
import { reportProblem } from "../core/pageProblems";
import type { ScanProgress } from "../core/features/scans";

const TICK_MS = 250;
const FAILURES_TO_SILENCE = 16;
const TICKS_IN_SILENCE = 8;

interface Listener {
  answered(progress: ScanProgress): void;
  /** Several questions in a row had no answer. The next answer ends the silence. */
  silent(): void;
}

/** Asks for the scan's progress again and again, one question at a time, until the returned function is called. */
export function pollScan(scanType: string, { answered, silent }: Listener): () => void {
  let waiting = false;
  let ticks = 0;
  let failures = 0;
  let silentSince = 0;
  let stopped = false;

  async function tick() {
    ticks++;
    if (waiting || (failures >= FAILURES_TO_SILENCE && ticks % TICKS_IN_SILENCE !== 0)) return;
    waiting = true;
    const progress = await invoke("get_scan_progress").catch(failed);
    waiting = false;
    if (stopped || !progress) return;
    if (failures >= FAILURES_TO_SILENCE) reportAnswer(scanType, silentSince);
    failures = 0;
    answered(progress);
  }

  function failed(error: unknown) {
    if (stopped || ++failures !== FAILURES_TO_SILENCE) return;
    silentSince = Date.now();
    reportSilence(scanType, error);
    silent();
  }

  const timer = setInterval(tick, TICK_MS);
  return () => {
    stopped = true;
    clearInterval(timer);
  };
}

function reportSilence(scanType: string, error: unknown) {
  reportProblem({
    kind: "scan_not_answering",
    message: "During a scan the protection service stopped answering the Scan page",
    detail: errorText(error),
    context: { scan_type: scanType },
  });
}

function reportAnswer(scanType: string, silentSince: number) {
  reportProblem({
    kind: "scan_answer_back",
    level: "warning",
    message: "The protection service answered the Scan page again after a silence",
    context: { scan_type: scanType, silent_seconds: Math.round((Date.now() - silentSince) / 1000) },
  });
}
