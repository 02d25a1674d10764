import { showAge } from "../../formats/dates";
import { scanName, showExtent, showOutcome } from "../../formats/scans";
import { PastScans } from "../../parts/PastScans";

const SHOWN = 5;

export function LastScans() {
  return (
    <section className="section">
      <h2>Last scans</h2>
      <PastScans>
        {(scans) => (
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
        )}
      </PastScans>
    </section>
  );
}
