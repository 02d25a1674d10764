import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { foundFiles } from "../../stores/foundFiles";
import { protection } from "../../stores/protection";
import { isRunning, scan } from "../../stores/scan";
import { asTheyStand, type Finding } from "../../stores/scanFindings";
import { scanHistory } from "../../stores/scanHistory";
import { scanSchedule } from "../../stores/scanSchedule";
import { NewScan } from "./NewScan";
import { RunningScan } from "./RunningScan";
import { ScanResult } from "./ScanResult";
import { countOpen, tell } from "./sentences";

const NONE: Finding[] = [];
const LOOK_EVERY_MS = 15_000;
/** While a drive is being scanned, its line in the history changes. */
const LOOK_AT_DRIVE_EVERY_MS = 5000;

export default function ScanPage() {
  const state = useStore(scan, (all) => all);
  const running = isRunning(state);
  const last = running ? null : state.lastScanResult;
  const findings = useStanding(running ? state.threatsFound : (last?.findings ?? NONE));
  const result = last && { ...last, findings };
  /** The result that people have left for a new scan. */
  const [left, setLeft] = useState<string | null>(null);
  const ended = state.status !== "idle" && result !== null && result.completedAt !== left;
  const view = running ? "running" : ended ? "result" : "new";
  // As the whole window tells it; never fewer than the scan itself has left open.
  const known = useStore(protection, (all) => (all.findings ? all.unresolvedThreats : 0));
  const waiting = Math.max(known, countOpen(findings));
  const page = useKeptFocus(view);
  useHistory(state.lastScanResult?.completedAt);

  return (
    <div className="page" ref={page}>
      <p className="unseen" role="status">
        {tell(state, result, waiting)}
      </p>
      {view === "running" && <RunningScan findings={findings} />}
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

/** The same list while nothing changes: a running scan is drawn four times a second. */
function useStanding(findings: Finding[]) {
  const files = useStore(foundFiles, (state) => state.value);
  return useMemo(() => asTheyStand(findings, files ?? []), [findings, files]);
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
