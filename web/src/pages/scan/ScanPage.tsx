import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { whileVisible } from "../../core/whileVisible";
import { isRunning, scan } from "../../stores/scan";
import { scanHistory } from "../../stores/scanHistory";
import { scanSchedule } from "../../stores/scanSchedule";
import { useStore } from "../../stores/store";
import { NewScan } from "./NewScan";
import { RunningScan } from "./RunningScan";
import { ScanResult } from "./ScanResult";
import { tell } from "./tell";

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
  const page = useKeptFocus(view);
  useHistory(result?.completedAt);

  return (
    <div className="page" ref={page}>
      <p className="unseen" role="status">
        {tell(state)}
      </p>
      {view === "running" && <RunningScan />}
      {view === "result" && (
        <ScanResult
          key={result!.completedAt}
          result={result!}
          stopped={state.status === "cancelled"}
          leave={() => setLeft(result!.completedAt)}
        />
      )}
      {view === "new" && <NewScan />}
    </div>
  );
}

/** Keeps the history up to date, and follows a scan that starts without this page. */
function useHistory(lastResult: string | undefined) {
  const checking = useStore(scanHistory, ({ value }) => value?.some(({ status }) => status === "checking"));
  useEffect(() => void scanSchedule.fetch(), [lastResult]);
  useEffect(() => {
    const look = () => Promise.all([scanHistory.fetch(), scan.join()]);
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
