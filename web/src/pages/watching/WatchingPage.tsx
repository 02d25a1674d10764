import { useEffect, useMemo, type ReactNode } from "react";
import type { FleetStatus } from "../../core/features/fleet";
import type { WatchReport } from "../../core/features/watching";
import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { showCount } from "../../formats/numbers";
import { showCompany } from "../../formats/company";
import { ErrorLine } from "../../parts/ErrorText";
import { Notice } from "../../parts/Notice";
import { PageHead } from "../../parts/PageHead";
import { Tally, type Mark } from "../../parts/Tally";
import { fleet } from "../../stores/fleet";
import { createWatching, type Outcome } from "../../stores/watching";
import { askToRemoveAll } from "./askToRemoveAll";
import { Removed } from "./Removed";
import { Report } from "./Report";
import { isRemovable } from "./sentences";

/** Who could look over the person's shoulder, and how to send them away. */
export default function WatchingPage() {
  const watching = useMemo(createWatching, []);
  const { report, loading, error, outcome } = useStore(watching, (state) => state);
  const status = useStore(fleet, (state) => state.value);
  useEffect(() => {
    void fleet.fetch();
    void watching.lookAgain();
  }, [watching]);

  const failure = error && <ErrorLine>{error}</ErrorLine>;
  const again = (
    <button className="button" disabled={loading} onClick={watching.look}>
      {loading ? "Checking…" : "Check again"}
    </button>
  );
  return (
    <div className="page">
      {report?.supported ? (
        <Summary watching={watching} report={report} failure={failure} again={again} />
      ) : (
        <PageHead name="What's Watching" actions={again}>
          <p>{report ? "These are Windows' settings: this check is for Windows." : wait(loading)}</p>
          {failure}
        </PageHead>
      )}
      {outcome && <Told outcome={outcome} />}
      {report?.supported && report.not_read.length > 0 && (
        <Notice tone="warning" isLong>
          <strong>Not read this time, so not covered below:</strong>
          {report.not_read.map((source) => (
            <small key={source}>{source}</small>
          ))}
        </Notice>
      )}
      {report?.supported && <Report watching={watching} report={report} />}
      <Removed watching={watching} />
      <p className="fine">
        Everything on this computer that can see what you do online or control it, and what removed programs
        left behind. {tellWhoSees(status)}
      </p>
    </div>
  );
}

const wait = (loading: boolean) =>
  loading ? "Reading this computer's settings. This takes a few seconds." : "No check has run yet.";

function tellWhoSees(status: FleetStatus | null): string {
  // Whether the person was told already makes no difference here.
  const isShared = status?.enrolled && typeof status.watching_told === "boolean";
  if (!isShared) return "Read on this computer: nothing here is sent anywhere.";
  return `Read on this computer. ${showCompany(status)} sees this page too, except this app's own line.`;
}

/** More marks than these can't be counted. */
const MOST_MARKS = 40;

interface SummaryProps {
  watching: ReturnType<typeof createWatching>;
  report: WatchReport;
  failure: ReactNode;
  again: ReactNode;
}

function Summary({ watching, report, failure, again }: SummaryProps) {
  const removing = useStore(watching, (state) => state.removing);
  const open = report.watchers.filter((watcher) => !watcher.known);
  const count = (verdict: string) => open.filter((watcher) => watcher.verdict === verdict).length;
  const [notSafe, toCheck, safe, left] = [
    count("not_safe"),
    count("check"),
    count("safe"),
    report.leftovers.length,
  ];
  const marks: Mark[] = [
    ...Array<Mark>(notSafe).fill("critical"),
    ...Array<Mark>(toCheck).fill("warning"),
    ...Array<Mark>(safe).fill("done"),
    ...Array<Mark>(left).fill(""),
  ];
  const removable = open.filter(isRemovable);

  async function removeAll() {
    if (await askToRemoveAll("not so safe", removable)) await watching.remove("watchers", removable);
  }

  return (
    <PageHead
      name="What's Watching"
      news={`${showCount(notSafe)} not so safe, ${showCount(toCheck)} to check`}
      marks={marks.length <= MOST_MARKS && <Tally marks={marks} />}
      actions={
        <>
          {removable.length > 1 && (
            <button className="button primary" disabled={removing.length > 0} onClick={removeAll}>
              Remove all not so safe ({removable.length})
            </button>
          )}
          {again}
        </>
      }
    >
      <p>
        {showCount(safe)} safe, {showCount(left)} left behind. Checked {showDateAndTime(report.checked_at)}.
      </p>
      {failure}
    </PageHead>
  );
}

/** What came of a removal. */
function Told({ outcome: { sentence, kept } }: { outcome: Outcome }) {
  return (
    <Notice role="status" isLong>
      <strong>{sentence}</strong>
      {kept.map(({ title, why }, at) => (
        <small key={at}>
          <strong>{title}</strong>: {why}
        </small>
      ))}
    </Notice>
  );
}
