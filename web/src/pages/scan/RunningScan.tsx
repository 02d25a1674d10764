import { useStore } from "../../core/store";
import { showDuration } from "../../formats/duration";
import { counted, showCount } from "../../formats/numbers";
import { scanName } from "../../formats/scans";
import { ErrorText } from "../../parts/ErrorText";
import { FilePath } from "../../parts/FilePath";
import { Notice } from "../../parts/Notice";
import { Ruler } from "../../parts/Ruler";
import { scan } from "../../stores/scan";
import type { StandingFinding } from "../../stores/scanFindings";
import { Findings } from "./Findings";

/** The scan while it runs or pauses. */
export function RunningScan({ findings }: { findings: StandingFinding[] }) {
  const state = useStore(scan, (all) => all);
  const name = scanName(state.scanType);
  const paused = state.status === "paused";
  const percent = Math.floor(state.progress);
  const waits = state.cloudLeft > 0;

  return (
    <>
      {state.serviceSilent && (
        <Notice
          tone="warning"
          role="alert"
          actions={
            <button className="button small" onClick={scan.stopWaiting}>
              Stop waiting
            </button>
          }
        >
          <strong>The scan does not answer at the moment.</strong> It may still be running.
        </Notice>
      )}
      <header className="running">
        <h1 tabIndex={-1}>{paused ? `${name}, paused` : name}</h1>
        <div className="actions">
          {paused ? (
            <button className="button" onClick={scan.resume}>
              Resume
            </button>
          ) : (
            !waits && (
              <button className="button" onClick={scan.pause}>
                Pause
              </button>
            )
          )}
          <button className="button" title={paused ? undefined : "Esc"} onClick={scan.cancel}>
            Stop
          </button>
        </div>
        <p className="percent">{percent}%</p>
        <Ruler percent={percent} paused={paused} name={name} />
        <ErrorText>{state.error}</ErrorText>
      </header>
      <section className="section">
        <h2>Now</h2>
        {waits ? (
          <p>
            Every file was looked at. The threat database still has to answer about{" "}
            {counted(state.cloudLeft, "file")}; if you stop now, the result has what is known by then.
          </p>
        ) : (
          <FilePath>{state.currentFile}</FilePath>
        )}
      </section>
      <section className="section">
        <h2>So far</h2>
        <dl className="figures">
          <Figure name="Files scanned">{showCount(state.filesScanned)}</Figure>
          {state.startTime !== null && <Figure name="Time">{showDuration(state.elapsedSeconds)}</Figure>}
          <Figure name="Threats found">{showCount(findings.length)}</Figure>
        </dl>
      </section>
      <Findings of={findings} />
    </>
  );
}

function Figure({ name, children }: { name: string; children: string }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}
