import { showDateAndTime } from "../../formats/dates";
import { scanName, showExtent, showOutcome } from "../../formats/scans";
import { LongList } from "../../parts/LongList";
import { PastScans } from "../../parts/PastScans";

/** Past scans, newest first. */
export function ScanHistory() {
  return (
    <section className="section">
      <h2 id="scan-history">Scan History</h2>
      <PastScans>
        {(scans) => (
          <LongList
            labelledBy="scan-history"
            rowHeight={32}
            items={scans.map((scan) => ({ ...scan, id: scan.started_at + scan.scan_type }))}
            row={(scan) => (
              <div className="row">
                <time>{showDateAndTime(scan.started_at)}</time>
                <span>
                  {scanName(scan.scan_type)}
                  {scan.status !== "checking" && `, ${showExtent(scan)}`}
                </span>
                <span>
                  {scan.threats_found > 0 ? <strong>{showOutcome(scan)}</strong> : showOutcome(scan)}
                </span>
              </div>
            )}
          />
        )}
      </PastScans>
    </section>
  );
}
