import { errorText, invoke } from "../core/call";
import type { Leftover, RemovedItem, Removing, Watcher, WatchReport } from "../core/features/watching";
import { createStore } from "../core/store";
import { showName } from "../formats/paths";
import { Changes } from "./changes";

/** What came of a removal: a sentence, and what stayed. */
export interface Outcome {
  sentence: string;
  kept: { title: string; why: string }[];
}

export interface Watching {
  /** The last good one. */
  report: WatchReport | null;
  loading: boolean;
  /** What failed, and why. */
  error: string | null;
  /** What can be put back. */
  removed: RemovedItem[];
  /** The ids of what is being removed or closed. */
  removing: string[];
  outcome: Outcome | null;
  undoing: string | null;
  /** Why things were not put back, by their ids. */
  notPutBack: Record<string, string>;
}

const initial: Watching = {
  report: null,
  loading: true,
  error: null,
  removed: [],
  removing: [],
  outcome: null,
  undoing: null,
  notPutBack: {},
};

/** What can watch this computer. Each visit of the page has a store of its own. */
export function createWatching() {
  return createStore(initial, ({ get, set }) => {
    const changes = new Changes();

    async function look() {
      set({ loading: true });
      try {
        set({ report: await changes.ask(() => invoke("look_at_watchers")), error: null });
      } catch (error) {
        set({ error: `The check did not run: ${errorText(error)}` });
      }
      set({ loading: false });
    }

    async function fetchRemoved() {
      const removed = await changes.ask(() => invoke("removed_leftovers")).catch(() => null);
      if (Array.isArray(removed)) set({ removed });
    }

    const lookAgain = () => Promise.all([look(), fetchRemoved()]);

    function mark({ id }: Watcher, known: boolean) {
      const report = get().report!;
      const watchers = report.watchers.map((each) => (each.id === id ? { ...each, known } : each));
      set({ report: { ...report, watchers } });
    }

    async function setKnown(watcher: Watcher, known: boolean) {
      mark(watcher, known);
      try {
        await changes.make(() => invoke("set_watcher_known", { id: watcher.id, knownNow: known }));
      } catch (error) {
        mark(watcher, !known);
        const wish = known ? "marked as known" : "shown again";
        set({ error: `${showName(watcher.title)} could not be ${wish}: ${errorText(error)}` });
      }
    }

    async function remove(what: "watchers" | "leftovers", items: (Watcher | Leftover)[]) {
      const ids = items.map(({ id }) => id);
      set({ removing: ids, outcome: null });
      const titleOf = (id: string) => showName(items.find((each) => each.id === id)?.title ?? id);
      try {
        const done = await changes.make(() => removeInParts(what, ids));
        const kept = done.not_removed.map(({ id, why }) => ({ title: titleOf(id), why }));
        set({ outcome: { sentence: tell(done), kept } });
      } catch (error) {
        const title = ids.length === 1 ? titleOf(ids[0]!) : `All ${ids.length}`;
        set({ outcome: { sentence: "Nothing was removed:", kept: [{ title, why: errorText(error) }] } });
      }
      set({ removing: [] });
      await lookAgain();
    }

    async function close({ id, title }: Watcher) {
      set({ removing: [id], outcome: null });
      try {
        set({ outcome: { sentence: await changes.make(() => invoke("close_watcher", { id })), kept: [] } });
      } catch (error) {
        const kept = [{ title: showName(title), why: errorText(error) }];
        set({ outcome: { sentence: "Nothing was closed:", kept } });
      }
      set({ removing: [] });
      await look();
    }

    async function undo({ id }: RemovedItem) {
      const { [id]: _, ...others } = get().notPutBack;
      set({ undoing: id, notPutBack: others });
      try {
        await changes.make(() => invoke("undo_leftover_removal", { id }));
      } catch (error) {
        set({ notPutBack: { ...others, [id]: errorText(error) } });
      }
      set({ undoing: null });
      await lookAgain();
    }

    return { look, lookAgain, setKnown, remove, close, undo };
  });
}

/** The core takes so many at once. */
const MOST = 50;

async function removeInParts(what: "watchers" | "leftovers", ids: string[]): Promise<Removing> {
  const done: Removing = { removed: [], not_removed: [] };
  for (let at = 0; at < ids.length; at += MOST) {
    try {
      const part = await invoke(`remove_${what}`, { ids: ids.slice(at, at + MOST) });
      done.removed.push(...part.removed);
      done.not_removed.push(...part.not_removed);
    } catch (error) {
      if (at === 0) throw error;
      done.not_removed.push(...ids.slice(at).map((id) => ({ id, why: errorText(error) })));
      break;
    }
  }
  return done;
}

function tell({ removed, not_removed }: Removing): string {
  const parts = [];
  if (removed.length > 0) {
    parts.push(`Removed ${removed.length}. Undo, below, puts ${removed.length === 1 ? "it" : "each"} back.`);
  }
  if (not_removed.length > 0) parts.push(`${not_removed.length} not removed:`);
  return parts.join(" ") || "Nothing was removed.";
}
