import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { fileKey } from "../../formats/paths";
import { foundFiles } from "../../stores/foundFiles";
import { protection } from "../../stores/protection";
import { isRunning, scan, type ScanResult as Result } from "../../stores/scan";
import { scanHistory } from "../../stores/scanHistory";
import { scanSchedule } from "../../stores/scanSchedule";
import { NewScan } from "./NewScan";
import { RunningScan } from "./RunningScan";
import { ScanResult } from "./ScanResult";
import { tell } from "./sentences";

const LOOK_EVERY_MS = 15_000;
/** While a drive is being scanned, its line in the history changes. */
const LOOK_AT_DRIVE_EVERY_MS = 5000;

export default function ScanPage() {
  const state = useStore(scan, (all) => all);
  const result = state.lastScanResult;
  /** The result that people have left for a new scan. */
  const [left, setLeft] = useState<string | null>(null);
  const ended = state.status !== "idle" && result !== null && result.completedAt !== left;
  const view = isRunning(state) ? "running" : ended ? "result" : "new";
  const waiting = useWaiting(result);
  const page = useKeptFocus(view);
  useHistory(result?.completedAt);

  return (
    <div className="page" ref={page}>
      <p className="unseen" role="status">
        {tell(state, waiting)}
      </p>
      {view === "running" && <RunningScan />}
      {view === "result" && (
        <ScanResult
          key={result!.completedAt}
          result={result!}
          waiting={waiting}
          stopped={state.status === "cancelled"}
          leave={() => setLeft(result!.completedAt)}
        />
      )}
      {view === "new" && <NewScan />}
    </div>
  );
}

/** How many files wait for a decision, as the whole window tells it; never fewer than the scan itself has left open. */
function useWaiting(result: Result | null): number {
  const known = useStore(protection, (state) => (state.findings ? state.unresolvedThreats : 0));
  const files = useStore(foundFiles, (state) => state.value);
  const settled = new Set(files?.filter(({ state }) => state !== "needs_action").map(fileKey));
  const own = result?.findings.filter((finding) => finding.reviewable && !settled.has(fileKey(finding)));
  return Math.max(known, own?.length ?? 0);
}

/** Keeps the history and the next run up to date, and follows a scan that starts without this page. */
function useHistory(lastResult: string | undefined) {
  const checking = useStore(scanHistory, ({ value }) => value?.some(({ status }) => status === "checking"));
  useEffect(() => {
    const look = () =>
      Promise.all([scanHistory.fetch(), scanSchedule.fetch(), foundFiles.fetch(), scan.join()]);
    return whileVisible(look, checking ? LOOK_AT_DRIVE_EVERY_MS : LOOK_EVERY_MS);
  }, [checking, lastResult]);
}

/** When the pressed button goes with its view, the focus goes to the next view's heading, not to the window's top. */
function useKeptFocus(view: string) {
  const page = useRef<HTMLDivElement>(null);
  const shown = useRef(view);
  useLayoutEffect(() => {
    if (shown.current !== view && document.activeElement === document.body)
      page.current!.querySelector("h1")!.focus();
    shown.current = view;
  }, [view]);
  return page;
}
