import { errorText } from "../core/call";
import { createStore } from "../core/store";
import { Changes } from "./changes";

export interface Answer<Value> {
  /** The last good answer; null before the first one. */
  value: Value | null;
  /** Why the last question failed. */
  error: string | null;
  /** Why the last change was refused. */
  refused: string | null;
}

/** A store for what one command answers, and for the changes that people make to it. */
export function createAnswer<Value>(question: () => Promise<Value>) {
  const initial: Answer<Value> = { value: null, error: null, refused: null };
  return createStore(initial, ({ set }) => {
    const changes = new Changes();

    async function fetch() {
      try {
        set({ value: await changes.ask(question), error: null });
      } catch (error) {
        set({ error: errorText(error) });
      }
    }

    /** Has a change made, then asks again. Tells whether it was made. */
    async function change(make: () => Promise<unknown>): Promise<boolean> {
      set({ refused: null });
      let made = true;
      try {
        await changes.make(make);
      } catch (error) {
        set({ refused: errorText(error) });
        made = false;
      }
      await fetch();
      return made;
    }

    return { fetch, change };
  });
}
