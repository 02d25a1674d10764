import { errorText } from "../core/call";
import { createStore } from "../core/store";
import { counted } from "../formats/numbers";
import { checkAgain, tellLeft } from "./decideAgain";
import { scan } from "./scan";

interface QuarantiningAll {
  working: boolean;
  /** How many files are in quarantine by now, and how many are to get there; 0 until that is known. */
  done: number;
  files: number;
  /** Why some are still in their places. */
  error: string | null;
}

const TELL_EVERY_MS = 250;

const initial: QuarantiningAll = { working: false, done: 0, files: 0, error: null };

/** Quarantines every file that waits for a decision. It goes on when people leave the page. */
export const quarantineAll = createStore(initial, ({ get, set }) => {
  async function takeAll(): Promise<string | null> {
    const checked = await checkAgain();
    const ids = checked?.reviewable_ids ?? [];
    const left = checked ? tellLeft(checked) : [];
    set({ files: ids.length });
    let done = 0;
    let told = Date.now();
    await scan.quarantine(ids, () => {
      done++;
      if (Date.now() - told < TELL_EVERY_MS) return;
      told = Date.now();
      set({ done });
    });
    const { threatErrors } = scan.get();
    const refused = [...ids.flatMap((id) => threatErrors[id] ?? []), ...left];
    if (refused.length === 0) return null;
    return `${counted(refused.length, "file")} could not be quarantined: ${refused[0]}`;
  }

  return {
    async start() {
      if (get().working) return;
      set({ ...initial, working: true });
      const error = await takeAll().catch(errorText);
      set({ working: false, error });
    },
    /** People leave a page that told how it ended. */
    seen() {
      if (!get().working) set({ error: null });
    },
  };
});
