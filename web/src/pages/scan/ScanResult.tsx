import { useState } from "react";
import { cloudService } from "../../core/cloudService";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { worstFirst } from "../../formats/detections";
import { showCount } from "../../formats/numbers";
import { NO_KNOWN_THREATS } from "../../formats/threatDatabase";
import { ErrorText } from "../../parts/ErrorText";
import { QuarantineAll } from "../../parts/QuarantineAll";
import { scan } from "../../stores/scan";
import type { StandingFinding } from "../../stores/scanFindings";
import { Findings } from "./Findings";
import { ScanHistory } from "./ScanHistory";
import { countOpen, tellResult, type StandingResult } from "./sentences";
import { ShowWaiting } from "./ShowWaiting";

interface Props {
  result: StandingResult;
  /** The files that wait for a decision, whoever found them. */
  waiting: number;
  /** Whether people stopped the scan before its end. */
  stopped: boolean;
  /** Leaves the result for a new scan. */
  leave(): void;
}

/** What a scan found, and what is still to decide. */
export function ScanResult({ result, waiting, stopped, leave }: Props) {
  const error = useStore(scan, (state) => state.error);
  const { title, text } = tellResult(result, stopped, waiting);
  const { findings } = result;
  const isClean = findings.length === 0 && result.filesScanned > 0;
  const hasService = useStore(cloudService, ({ exists }) => exists);
  // A finding stays where it stood when the scan ended: a decision moves nothing under the pointer.
  const [heldIds] = useState(() => new Set(findings.filter(isQuarantined).map(({ id }) => id)));
  const held = findings.filter(({ id }) => heldIds.has(id));
  const others = worstFirst(findings.filter(({ id }) => !heldIds.has(id)));

  return (
    <>
      <header className="lead">
        <div>
          <h1 tabIndex={-1}>{title}</h1>
          <p>
            {text} {isClean && !hasService && NO_KNOWN_THREATS}
          </p>
          <ErrorText>{error}</ErrorText>
          <div className="actions">
            {waiting > countOpen(findings) ? (
              <ShowWaiting files={waiting} />
            ) : (
              waiting > 0 && <QuarantineAll files={waiting} />
            )}
            <button className="button" onClick={leave}>
              New scan
            </button>
          </div>
        </div>
      </header>
      <Findings of={others} />
      {held.length > 0 && (
        <>
          <header className="group">
            <h2 id="held">Moved to quarantine</h2>
            <Link className="link" to="/quarantine">
              Open Quarantine
            </Link>
          </header>
          <Findings of={held} labelledBy="held" />
        </>
      )}
      <Coverage of={result} />
      {findings.length === 0 && <ScanHistory />}
    </>
  );
}

function isQuarantined({ state }: StandingFinding): boolean {
  return state === "quarantined";
}

/** What the scan did not look at, or not as well as it should. */
function Coverage({ of }: { of: StandingResult }) {
  const unanswered = useStore(cloudService, ({ exists }) => (exists ? of.cloudUnchecked : 0));
  const rows = [
    ["Not looked into", "Locked, larger than 100 MiB, or an archive that can't be opened", of.notChecked],
    ["Checked here only", "The threat database has not answered about them.", unanswered],
    ["Left out", "Folders of developer files", of.skippedFolders],
  ] as const;
  const shown = rows.filter(([, , count]) => count > 0);
  if (shown.length === 0) return null;
  return (
    <section className="section">
      <h2>Coverage</h2>
      <ul>
        {shown.map(([name, why, count]) => (
          <li key={name} className="row">
            <span>{name}</span>
            <span>{why}</span>
            <span>{showCount(count)}</span>
          </li>
        ))}
      </ul>
    </section>
  );
}
