import type { ReactNode } from "react";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { showAge } from "../../formats/dates";
import { counted } from "../../formats/numbers";
import { scanName, showExtent, showNextRun, showRhythm } from "../../formats/scans";
import { Answered } from "../../parts/Answered";
import { ErrorText } from "../../parts/ErrorText";
import { LastScan } from "../../parts/LastScan";
import { protection } from "../../stores/protection";
import { scan } from "../../stores/scan";
import { fullScanIsDue, lastScan, scanHistory } from "../../stores/scanHistory";
import { scanSchedule } from "../../stores/scanSchedule";
import { ScanHistory } from "./ScanHistory";
import { ShowWaiting } from "./ShowWaiting";

/** Where scans are started. */
export function NewScan() {
  const waiting = useStore(protection, (state) => state.unresolvedThreats);
  const fullIsDue = useStore(scanHistory, ({ value }) => value !== null && fullScanIsDue(value));
  return (
    <>
      {waiting > 0 ? <Waiting files={waiting} /> : <Title />}
      <ul>
        <Choice
          type="quick"
          what="Programs, scripts, archives and the like in Downloads, Desktop, Documents and program folders"
        >
          <Start type="quick" keys="Ctrl+Q" primary={waiting === 0 && !fullIsDue}>
            Start
          </Start>
        </Choice>
        <Choice type="full" what="Every file on this computer, but not on drives below /mnt and /media">
          <Start type="full" keys="Ctrl+F" primary={waiting === 0 && fullIsDue}>
            Start
          </Start>
        </Choice>
        <Choice type="custom" what="One folder, with everything in it">
          <Start type="custom">Choose a folder</Start>
        </Choice>
      </ul>
      <Schedule />
      <ScanHistory />
    </>
  );
}

function Title() {
  return (
    <header className="title">
      <h1 tabIndex={-1}>Scan</h1>
      <p>
        <LastScan />
      </p>
      <StartError />
    </header>
  );
}

/** Files that an earlier scan left where they are. */
function Waiting({ files }: { files: number }) {
  return (
    <header className="lead">
      <div>
        <h1 tabIndex={-1}>{counted(files, "file waits", "files wait")} for your decision</h1>
        <p>{files === 1 ? "It was" : "They were"} found earlier and left in place.</p>
        <StartError />
        <div className="actions">
          <ShowWaiting files={files} />
        </div>
      </div>
    </header>
  );
}

type StartedHere = "quick" | "full" | "custom";

/** Why a scan could not start that has no line of its own here. */
function StartError() {
  const { error, errorOf } = useStore(scan, (state) => state);
  return (errorOf === null || errorOf === "recheck") && <ErrorText>{error}</ErrorText>;
}

/** A kind of scan, and how its last one went. */
function Choice({ type, what, children }: { type: StartedHere; what: string; children: ReactNode }) {
  const scans = useStore(scanHistory, (state) => state.value);
  const error = useStore(scan, (state) => (state.errorOf === type ? state.error : null));
  const last = scans && lastScan(scans, type);
  return (
    <li className="record">
      <span className="name">{scanName(type)}</span>
      <div>
        {what}
        {error ? (
          <ErrorText>{error}</ErrorText>
        ) : (
          <small className="quiet">
            {last ? `${showAge(last.started_at)}, ${showExtent(last)}` : scans ? "Never completed" : "\u00A0"}
          </small>
        )}
      </div>
      <div className="actions">{children}</div>
    </li>
  );
}

function Start(props: { type: StartedHere; keys?: string; primary?: boolean; children: string }) {
  const { type, keys, primary = false, children } = props;
  const starting = useStore(scan, (state) => state.starting);
  return (
    <button
      className={primary ? "button primary" : "button"}
      title={keys}
      aria-label={`${children} (${scanName(type)})`}
      disabled={starting}
      onClick={() => scan.start(type)}
    >
      {children}
    </button>
  );
}

function Schedule() {
  const answer = useStore(scanSchedule, (state) => state);
  return (
    <section className="section">
      <h2>Schedule</h2>
      <Answered answer={answer} fetch={scanSchedule.fetch}>
        {(schedule) => (
          <div className="row">
            <span>{scanName(schedule.scan_type)}</span>
            <span>
              {schedule.enabled
                ? `${showRhythm(schedule)}, ${showNextRun(schedule)}`
                : "Does not run by itself"}
            </span>
            <Link className="button small" to="/settings">
              Change
            </Link>
          </div>
        )}
      </Answered>
    </section>
  );
}
