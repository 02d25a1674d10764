import type { Watcher } from "../../core/features/watching";
import { useStore } from "../../core/store";
import { showName } from "../../formats/paths";
import { confirmation } from "../../stores/confirmation";
import type { createWatching } from "../../stores/watching";
import { ACTIONS, actionOn, CLOSING, tellRemoval, VERDICTS } from "./sentences";
import { ToldItem } from "./ToldItem";

interface Props {
  watching: ReturnType<typeof createWatching>;
  watcher: Watcher;
}

export function WatcherItem({ watching, watcher }: Props) {
  const removing = useStore(watching, (state) => state.removing);
  const { label, tone } = VERDICTS[watcher.verdict];
  const action = actionOn(watcher);
  const note = tellRemoval(watcher);

  async function act() {
    if (action !== "close") return watching.remove("watchers", [watcher]);
    const yes = await confirmation.ask({
      title: `Close ${showName(watcher.title)}?`,
      body: CLOSING,
      confirm: "Close it",
      tone: "danger",
    });
    if (yes) await watching.close(watcher);
  }

  return (
    <ToldItem
      item={watcher}
      aside={<span className={`severity ${watcher.known ? "" : tone}`}>{label}</span>}
      actions={
        watcher.verdict !== "safe" && (
          <>
            {action && (
              <button className="button small" disabled={removing.length > 0} onClick={act}>
                {!removing.includes(watcher.id)
                  ? ACTIONS[action]
                  : action === "close"
                    ? "Closing…"
                    : "Removing…"}
              </button>
            )}
            <button className="button small" onClick={() => watching.setKnown(watcher, !watcher.known)}>
              {watcher.known ? "Show again" : "I know this one"}
            </button>
          </>
        )
      }
    >
      <p>
        <span className="quiet">What it can do:</span> {watcher.can}
      </p>
      <p>
        <span className="quiet">Why:</span> {watcher.why}
      </p>
      {note && <small className="quiet">{note}</small>}
    </ToldItem>
  );
}
