import { useState } from "react";
import type { EndProcessOutcome } from "../../core/features/performance";
import type { AppUsage, BatteryView, Period } from "../../core/features/usage";
import { showCount } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { Choice } from "../../parts/Choice";
import { confirmation } from "../../stores/confirmation";
import { endProcess } from "../../stores/endProcess";
import { AppRow } from "./AppRow";
import { internetOf } from "./sentences";

const SORTS = {
  front: "Time in front",
  cpu: "Processor",
  memory: "Memory",
  disk: "Disk",
  internet: "Internet",
  battery: "Battery",
};
type Sort = keyof typeof SORTS;

const FIRST = 25;
const WIDTHS = [17, 12, 18, 14, 9, 13, 13, 4];

interface Props {
  apps: AppUsage[];
  battery: BatteryView | null;
  period: Period;
  /** A program was ended, or not: the figures are to be read anew. */
  ended(): unknown;
}

/** What each program used. */
export function Apps({ apps, battery, period, ended }: Props) {
  const [sort, setSort] = useState<Sort>("front");
  const [showsAll, setShowsAll] = useState(false);
  const [ending, setEnding] = useState<string | null>(null);
  const [outcome, setOutcome] = useState<EndProcessOutcome | null>(null);

  const shares = sumShares(battery);
  const figures: Record<Sort, (app: AppUsage) => number> = {
    front: (app) => app.front_ms,
    cpu: (app) => app.cpu_ms,
    memory: (app) => app.memory_peak ?? 0,
    disk: (app) => app.read_bytes + app.written_bytes,
    internet: internetOf,
    battery: (app) => shares.get(app.id) ?? 0,
  };
  const figure = figures[sort];
  const sorted = [...apps].sort((a, b) => figure(b) - figure(a) || a.name.localeCompare(b.name));

  async function end({ id, name, running }: AppUsage) {
    const yes = await confirmation.ask({
      title: `End ${showName(name)}?`,
      body: "As Task Manager's End task: anything not saved in it is lost.",
      confirm: "End it",
      tone: "danger",
    });
    if (!yes) return;
    setEnding(id);
    setOutcome(await endProcess(running!, name));
    setEnding(null);
    ended();
  }

  return (
    <>
      <header className="group">
        <h2>Apps and programs</h2>
        <Choice<Sort> name="Sort by" choices={SORTS} value={sort} change={setSort} />
      </header>
      {outcome && (
        <p className={`aside severity ${outcome.status === "ended" ? "good" : "warning"}`} role="status">
          {outcome.message}
        </p>
      )}
      {apps.length === 0 ? (
        <p className="record told wide">Nothing counted in this period yet.</p>
      ) : (
        <table className="table">
          <colgroup>
            {WIDTHS.map((width, at) => (
              <col key={at} style={{ width: `${width}%` }} />
            ))}
          </colgroup>
          <thead>
            <tr>
              <th scope="col">App</th>
              <th scope="col">In front</th>
              <th scope="col">Processor</th>
              <th scope="col">Memory</th>
              <th scope="col">Disk</th>
              <th scope="col">Internet (Windows')</th>
              <th scope="col">
                Battery (Windows' estimate)
                {battery && <small>{noteOn(battery, period)}</small>}
              </th>
              <td />
            </tr>
          </thead>
          <tbody>
            {sorted.slice(0, showsAll ? undefined : FIRST).map((app) => (
              <AppRow
                key={app.id}
                app={app}
                battery={battery ? (shares.get(app.id) ?? null) : undefined}
                ending={ending === app.id}
                end={() => end(app)}
              />
            ))}
          </tbody>
        </table>
      )}
      {apps.length > FIRST && (
        <button className="button small" onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? `Show the first ${FIRST}` : `Show all ${showCount(apps.length)}`}
        </button>
      )}
    </>
  );
}

/** Each app's share of the battery. */
function sumShares(battery: BatteryView | null): Map<string, number> {
  const shares = new Map<string, number>();
  if (battery?.said) {
    for (const { id, share } of battery.apps) shares.set(id, (shares.get(id) ?? 0) + share);
  }
  return shares;
}

function noteOn({ said, on_battery }: BatteryView, period: Period): string | null {
  if (!said) return "This computer did not say";
  if (!on_battery) return "not on battery";
  return period === "month" ? "the last 7 days" : null;
}
