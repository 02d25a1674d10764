import type { ActivityEntry } from "../../core/features/app";
import type { Detection } from "../../core/features/findings";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { showDeed } from "../../formats/activity";
import { showDate } from "../../formats/dates";
import { showFinder, tellDetections } from "../../formats/detections";
import { folderOf, nameOf, showName } from "../../formats/paths";
import { Answered } from "../../parts/Answered";
import { activity } from "../../stores/activity";
import { recentDetections } from "../../stores/detections";

const SHOWN = 5;
const NONE: ActivityEntry[] = [];

/** What was found and what was done lately, newest first. */
export function Recent() {
  const answer = useStore(recentDetections, (state) => state);
  const deeds = useStore(activity, (state) => state.value) ?? NONE;
  return (
    <section className="section">
      <h2>Recent</h2>
      <Answered answer={answer} fetch={recentDetections.fetch}>
        {(detections) => {
          const events = newest(detections, deeds);
          return events.length === 0 ? (
            <p>
              <strong>
                {detections.length > 0 ? "What was found waits above" : "Nothing has been found yet"}
              </strong>
              <small>Every decision and every alert leaves a line here.</small>
            </p>
          ) : (
            <ul>
              {events.map((event) => (
                <li key={event.id}>
                  <Event of={event} />
                </li>
              ))}
            </ul>
          );
        }}
      </Answered>
    </section>
  );
}

interface RecentEvent {
  id: string;
  at: string;
  what: string;
  outcome: string;
  /** Where more is told. */
  page?: string;
}

function newest(detections: Detection[], deeds: ActivityEntry[]): RecentEvent[] {
  const found = tellDetections(detections)
    // Those stand above with their decisions.
    .filter(({ waits }) => !waits)
    .map((detection) => {
      const { id, detected_at, path, action, outcome } = detection;
      const folder = nameOf(folderOf(path));
      const found =
        action === "alerted" ? `, ${showFinder(detection)}` : folder && `, found in ${showName(folder)}`;
      return { id, at: detected_at, what: showName(nameOf(path)) + found, outcome, page: `/threat/${id}` };
    });
  const done = deeds.map((deed) => ({
    id: deed.id,
    at: deed.at,
    what: showName(deed.message),
    outcome: showDeed(deed),
  }));
  return [...found, ...done].sort((one, other) => Date.parse(other.at) - Date.parse(one.at)).slice(0, SHOWN);
}

function Event({ of: { at, what, outcome, page } }: { of: RecentEvent }) {
  const cells = (
    <>
      <time>{showDate(at)}</time>
      <span>{what}</span>
      <span>{outcome}</span>
    </>
  );
  return page ? (
    <Link className="row" to={page}>
      {cells}
    </Link>
  ) : (
    <div className="row">{cells}</div>
  );
}
