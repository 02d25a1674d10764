import { showAge } from "../../formats/dates";
import { scanName, showExtent, showOutcome } from "../../formats/scans";
import { Answered } from "../../parts/Answered";
import { scanHistory } from "../../stores/scanHistory";
import { useStore } from "../../stores/store";

const SHOWN = 5;

export function LastScans() {
  const answer = useStore(scanHistory, (state) => state);
  return (
    <section className="section">
      <h2>Last scans</h2>
      <Answered answer={answer} fetch={scanHistory.fetch}>
        {(scans) =>
          scans.length === 0 ? (
            <p>
              <strong>No scan has run yet</strong>
              <small>Each one leaves a line here, also those that start by themselves.</small>
            </p>
          ) : (
            <ul>
              {scans.slice(0, SHOWN).map((scan) => (
                <li key={scan.started_at + scan.scan_type} className="row">
                  <span>{scanName(scan.scan_type)}</span>
                  <span>
                    {showAge(scan.started_at)}
                    {scan.status !== "checking" && `, ${showExtent(scan)}`}
                  </span>
                  <span>{showOutcome(scan)}</span>
                </li>
              ))}
            </ul>
          )
        }
      </Answered>
    </section>
  );
}
