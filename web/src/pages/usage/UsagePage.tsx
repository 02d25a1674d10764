import { useEffect, useMemo } from "react";
import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { ErrorLine } from "../../parts/ErrorText";
import { PageHead } from "../../parts/PageHead";
import { Skeleton } from "../../parts/Skeleton";
import { createUsage, hasReport } from "../../stores/usage";
import { Apps } from "./Apps";
import { Background } from "./Background";
import { BeforeCounting } from "./BeforeCounting";
import { Battery } from "./Battery";
import { ScreenTime } from "./ScreenTime";
import { ABOUT } from "./sentences";
import { WhoseFigures } from "./WhoseFigures";

/** Where the time at this computer went. */
export default function UsagePage() {
  const usage = useMemo(createUsage, []);
  const { status, period, report, battery, error, refreshing, starting } = useStore(usage, (state) => state);
  useEffect(() => void usage.open(), [usage]);

  const failure = error && <ErrorLine>{error}</ErrorLine>;
  if (!status || !status.supported) {
    return (
      <div className="page">
        <header className="title">
          <h1>Usage</h1>
          {status && <p>Usage counts on Windows, for now.</p>}
          {failure}
        </header>
        {!status && !error && <Skeleton />}
        {!status && error && (
          <button className="button" onClick={usage.open}>
            Try again
          </button>
        )}
      </div>
    );
  }
  if (!hasReport(status)) {
    return (
      <div className="page">
        <BeforeCounting starting={starting} start={usage.start}>
          {failure}
        </BeforeCounting>
      </div>
    );
  }
  return (
    <div className="page">
      <PageHead
        name="Usage"
        actions={
          <button className="button" disabled={refreshing} onClick={usage.refresh}>
            {refreshing ? "Refreshing…" : "Refresh"}
          </button>
        }
      >
        <p>{ABOUT}</p>
        {status.counting ? (
          <p className="quiet">Counting since {showDateAndTime(status.since)}.</p>
        ) : (
          <p>
            Counting is off. What was counted stays until you delete it, or until it is too old.{" "}
            <button className="word link" disabled={starting} onClick={usage.start}>
              {starting ? "Starting…" : "Start counting"}
            </button>
          </p>
        )}
        {failure}
      </PageHead>
      <ScreenTime period={period} choose={usage.choose} report={report} />
      {report && (
        <>
          <Apps apps={report.apps} battery={battery} period={period} ended={usage.refresh} />
          <Background apps={report.apps} />
          <Battery view={battery} />
          <WhoseFigures internetFrom={report.internet_from} />
        </>
      )}
    </div>
  );
}
