import { useState, type ReactNode } from "react";
import type { Watcher, WatchReport } from "../../core/features/watching";
import { showCount } from "../../formats/numbers";
import { AREAS } from "../../formats/watching";
import { Icon } from "../../parts/Icon";
import type { createWatching } from "../../stores/watching";
import { ItemGroup } from "./ItemGroup";
import { Leftovers } from "./Leftovers";
import { WatcherItem } from "./WatcherItem";

interface Props {
  watching: ReturnType<typeof createWatching>;
  report: WatchReport;
}

/** What was found, by where it sits. What the person knows stands apart. */
export function Report({ watching, report: { watchers, leftovers } }: Props) {
  const row = (watcher: Watcher) => <WatcherItem watching={watching} watcher={watcher} />;
  const known = watchers.filter((watcher) => watcher.known);
  return (
    <>
      {AREAS.map(([area, title, note]) => {
        const here = watchers.filter((watcher) => watcher.area === area && !watcher.known);
        return here.length > 0 && <ItemGroup key={area} title={title} note={note} items={here} row={row} />;
      })}
      <Leftovers watching={watching} leftovers={leftovers} />
      {known.length > 0 && <Known watchers={known} row={row} />}
    </>
  );
}

function Known({ watchers, row }: { watchers: Watcher[]; row(watcher: Watcher): ReactNode }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <section className="section nameless">
        <div>
          <details className="more" open={open} onToggle={(event) => setOpen(event.currentTarget.open)}>
            <summary className="row">
              <Icon name="right" />
              <span>
                Known to you <span className="quiet">({showCount(watchers.length)})</span>
              </span>
              <span />
              <span>{open ? "Hide" : "Show"}</span>
            </summary>
            <p className="aside">
              You said you know these. A different certificate, proxy or extension is shown again.
            </p>
          </details>
        </div>
      </section>
      {open && (
        <ul>
          {watchers.map((watcher) => (
            <li key={watcher.id}>{row(watcher)}</li>
          ))}
        </ul>
      )}
    </>
  );
}
