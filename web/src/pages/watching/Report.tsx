import { useState, type ReactNode } from "react";
import type { Watcher, WatchReport } from "../../core/features/watching";
import { FoldedGroup } from "../../parts/Folded";
import { ItemGroup } from "../../parts/ItemGroup";
import type { createWatching } from "../../stores/watching";
import { Leftovers } from "./Leftovers";
import { AREAS } from "./sentences";
import { ROW_HEIGHT } from "./ToldItem";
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
        if (here.length === 0) return null;
        return <ItemGroup key={area} title={title} note={note} items={here} rowHeight={ROW_HEIGHT} row={row} />;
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
          <FoldedGroup
            title="Known to you"
            count={watchers.length}
            toggled={(details) => setOpen(details.open)}
          >
            <p className="aside">
              You said you know these. A different certificate, proxy or extension is shown again.
            </p>
          </FoldedGroup>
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
