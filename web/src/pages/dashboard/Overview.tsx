import { Link } from "../../core/router";
import { startScan } from "../../frame/startScan";
import { STATUS } from "../../frame/status";
import { Dial } from "../../parts/Dial";
import { LastScan } from "../../parts/LastScan";
import { StatusError } from "../../parts/StatusError";
import { protection, type ProtectionState } from "../../stores/protection";
import { isRunning, scan } from "../../stores/scan";
import { useStore } from "../../stores/store";
import { tellStatus } from "./tell";

/** How the computer stands, and what to do next. */
export function Overview() {
  const state = useStore(protection, (all) => all);
  const { overallStatus } = state;
  const { label, tone } = STATUS[overallStatus];
  const score = overallStatus === "unknown" ? null : state.securityScore;
  const { title, text } = tellStatus(state);
  return (
    <header className="lead">
      <div>
        <h1>{title}</h1>
        <p>
          {text} {overallStatus === "protected" && <LastScan />}
        </p>
        <StatusError />
        <div className="actions">
          <NextStep after={state} />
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

/** The one thing to do first, and a scan. */
function NextStep({ after: state }: { after: ProtectionState }) {
  const { overallStatus, unresolvedThreats, modules, blockedFolders } = state;
  const missing = modules.filter(({ status }) => status !== "active");

  if (overallStatus === "threats" && unresolvedThreats > 0)
    return (
      <StartScan type="recheck" primary>
        {unresolvedThreats === 1 ? "Check it again" : "Check them again"}
      </StartScan>
    );
  if (overallStatus === "threats")
    return (
      <Link className="button primary" to="/quarantine">
        Open Detection history
      </Link>
    );
  if (overallStatus === "attention")
    return (
      <StartScan type="full" primary>
        Full Scan
      </StartScan>
    );
  if (overallStatus === "unknown")
    return (
      (state.loaded || state.error !== null) && (
        <button className="button primary" onClick={protection.fetch}>
          Try again
        </button>
      )
    );
  if (missing.length === 0)
    return (
      <>
        <StartScan type="quick" primary>
          Quick Scan
        </StartScan>
        <StartScan type="full">Full Scan</StartScan>
      </>
    );
  // A module that may not look into its folders doesn't run better for being started again.
  const [first] = missing;
  return (
    <>
      {missing.length === 1 && blockedFolders.length === 0 ? (
        <button className="button primary" onClick={() => protection.turnOn(first!.id)}>
          {first!.status === "error" ? `Start ${first!.name} again` : `Turn on ${first!.name}`}
        </button>
      ) : (
        <Link className="button primary" to="/protection">
          Open Protection
        </Link>
      )}
      <StartScan type="quick">Quick Scan</StartScan>
    </>
  );
}

const KEYS = { quick: "Ctrl+Q", full: "Ctrl+F", recheck: undefined };

function StartScan(props: { type: keyof typeof KEYS; primary?: boolean; children: string }) {
  const { type, primary = false, children } = props;
  const busy = useStore(scan, (state) => state.starting || isRunning(state));
  return (
    <button
      className={primary ? "button primary" : "button"}
      title={KEYS[type]}
      disabled={busy}
      onClick={() => startScan(type)}
    >
      {children}
    </button>
  );
}
