import type { ReactNode } from "react";
import type { ScanHistoryEntry } from "../core/features/scans";
import { useStore } from "../core/store";
import { scanHistory } from "../stores/scanHistory";
import { Answered } from "./Answered";

/** Shows past scans, newest first, and says so when there are none. */
export function PastScans({ children }: { children(scans: ScanHistoryEntry[]): ReactNode }) {
  const answer = useStore(scanHistory, (state) => state);
  return (
    <Answered answer={answer} fetch={scanHistory.fetch}>
      {(scans) =>
        scans.length === 0 ? (
          <p>
            <strong>No scan has come to its end yet</strong>
            <small>Each one that does leaves a line here, also those that start by themselves.</small>
          </p>
        ) : (
          children(scans)
        )
      }
    </Answered>
  );
}
