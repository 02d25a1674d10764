import { showDateAndTime } from "../../formats/dates";
import { scanName, showExtent, showOutcome } from "../../formats/scans";
import { Answered } from "../../parts/Answered";
import { LongList } from "../../parts/LongList";
import { scanHistory } from "../../stores/scanHistory";
import { useStore } from "../../stores/store";

/** Past scans, newest first. */
export function ScanHistory() {
  const answer = useStore(scanHistory, (state) => state);
  return (
    <section className="section">
      <h2 id="scan-history">Scan History</h2>
      <Answered answer={answer} fetch={scanHistory.fetch}>
        {(scans) =>
          scans.length === 0 ? (
            <p>
              <strong>No scan has run yet</strong>
              <small>Each one leaves a line here, also those that start by themselves.</small>
            </p>
          ) : (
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
          )
        }
      </Answered>
    </section>
  );
}
