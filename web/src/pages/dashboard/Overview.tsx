import { cloudService } from "../../core/cloudService";
import type { Detection } from "../../core/features/findings";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { NO_KNOWN_THREATS } from "../../formats/threatDatabase";
import { Dial } from "../../parts/Dial";
import { LastScan } from "../../parts/LastScan";
import { QuarantineAll } from "../../parts/QuarantineAll";
import { StatusError } from "../../parts/StatusError";
import { recentDetections } from "../../stores/detections";
import { protection, type ProtectionState } from "../../stores/protection";
import { STATUS } from "../../stores/protectionStatus";
import { isRunning, scan, type ScanState } from "../../stores/scan";
import { fullScanIsDue, scanHistory } from "../../stores/scanHistory";
import { startScan } from "../../stores/startScan";
import { countAlerts, tellStatus } from "./sentences";

const NONE: Detection[] = [];

/** How the computer stands, and what to do next. */
export function Overview() {
  const state = useStore(protection, (all) => all);
  const hasService = useStore(cloudService, ({ exists }) => exists);
  const { overallStatus } = state;
  const { label, tone } = STATUS[overallStatus];
  const score = overallStatus === "unknown" ? null : state.securityScore;
  const found = useStore(recentDetections, ({ value }) => value) ?? NONE;
  const { title, text } = tellStatus(
    state,
    found.filter(({ review }) => review === "alert"),
  );
  return (
    <header className="lead">
      <div>
        <h1>{title}</h1>
        <p>
          {text} {!hasService && countAlerts(state) === 0 && NO_KNOWN_THREATS}{" "}
          {overallStatus === "protected" && <LastScan />}
        </p>
        <StatusError />
        <div className="actions">
          <NextStep after={state} />
          <RunningScan />
        </div>
      </div>
      <div
        className={`dial ${tone}`}
        role="img"
        aria-label={`Security score ${score ?? "—"} of 100, ${label}`}
      >
        <Dial score={score} />
        <p>
          <b>{score ?? "—"}</b>Security score
        </p>
      </div>
    </header>
  );
}

/** The one thing to do first. */
function NextStep({ after: state }: { after: ProtectionState }) {
  const { overallStatus, unresolvedThreats, modules, blockedFolders, loaded, error } = state;
  const fullIsDue = useStore(scanHistory, ({ value }) => value !== null && fullScanIsDue(value));
  const [missing, ...others] = modules.filter(({ status }) => status !== "active");

  if (overallStatus === "unknown")
    return (
      (loaded || error !== null) && (
        <button className="button primary" onClick={protection.fetch}>
          Try again
        </button>
      )
    );
  const alerts = countAlerts(state);
  if (alerts > 0)
    return (
      <Link className="button primary" to="/quarantine">
        {alerts === 1 ? "Show the alert" : "Show the alerts"}
      </Link>
    );
  if (overallStatus === "threats")
    return (
      <>
        <QuarantineAll files={unresolvedThreats} />
        <StartScan type="recheck">
          {unresolvedThreats === 1 ? "Check it again" : "Check them again"}
        </StartScan>
      </>
    );
  if (overallStatus === "attention")
    return (
      <StartScan type="full" primary>
        Full Scan
      </StartScan>
    );
  if (!missing)
    return (
      <>
        <StartScan type="quick" primary={!fullIsDue}>
          Quick Scan
        </StartScan>
        <StartScan type="full" primary={fullIsDue}>
          Full Scan
        </StartScan>
      </>
    );
  return (
    <>
      {/* A module that may not look into its folders runs no better for being started again. */}
      {others.length > 0 || blockedFolders.length > 0 ? (
        <Link className="button primary" to="/protection">
          Open Protection
        </Link>
      ) : (
        <button className="button primary" onClick={() => protection.turnOn(missing.id)}>
          {missing.status === "error" ? `Start ${missing.name} again` : `Turn on ${missing.name}`}
        </button>
      )}
      <StartScan type="quick">Quick Scan</StartScan>
    </>
  );
}

/** A scan of which people want to know. The check before a decision tells its end by itself. */
function isShown(state: ScanState): boolean {
  return isRunning(state) && state.scanType !== "recheck";
}

function RunningScan() {
  const shown = useStore(scan, isShown);
  return (
    shown && (
      <Link className="button" to="/scan">
        Show the running scan
      </Link>
    )
  );
}

const KEYS = { quick: "Ctrl+Q", full: "Ctrl+F", recheck: undefined };

/** Gives way to the running scan. */
function StartScan(props: { type: keyof typeof KEYS; primary?: boolean; children: string }) {
  const { type, primary = false, children } = props;
  const state = useStore(scan, (all) => all);
  if (isShown(state)) return null;
  return (
    <button
      className={primary ? "button primary" : "button"}
      title={KEYS[type]}
      disabled={state.starting || isRunning(state)}
      onClick={() => startScan(type)}
    >
      {children}
    </button>
  );
}
