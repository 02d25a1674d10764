import { errorText } from "../core/call";
import { createStore } from "../core/store";

export interface Check<Value> {
  /** The last good answer; null before the first one. */
  value: Value | null;
  /** Why the last look failed. */
  error: string | null;
  running: boolean;
}

/** A store for what a look at this computer finds. Looking may take minutes, and people can have it done again. An answer
 * that reads like the shown one, by the text that `read` makes of it, changes nothing on the page. */
export function createCheck<Value>(look: () => Promise<Value>, read?: (value: Value) => string) {
  const initial: Check<Value> = { value: null, error: null, running: false };
  return createStore(initial, ({ get, set }) => {
    let current: Promise<void> | null = null;

    async function lookOnce() {
      set({ running: true });
      try {
        show(await look());
      } catch (error) {
        set({ error: errorText(error) });
      }
      current = null;
      set({ running: false });
    }

    function show(value: Value) {
      const shown = get().value;
      const same = read && shown !== null && read(shown) === read(value);
      set({ value: same ? shown : value, error: null });
    }

    /** While one look is under way, it stands for the next. */
    const run = () => (current ??= lookOnce());

    return {
      run,
      /** For what was just changed: a look that is under way may have come before. */
      async runAfterChange() {
        await current;
        await run();
      },
      /** Looks without a word, for figures that are followed live: a failure changes nothing. */
      follow: () => current ?? look().then(show, () => {}),
      show,
    };
  });
}

export type CheckStore<Value> = ReturnType<typeof createCheck<Value>>;
