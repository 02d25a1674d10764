import { errorText, invoke } from "../core/call";
import type { BreachStatus } from "../core/features/breaches";
import { createStore } from "../core/store";
import { Changes } from "./changes";

export interface BreachWatch {
  /** The last good answer; null before the first one. */
  status: BreachStatus | null;
  /** Why the last question failed. */
  error: string | null;
  checking: boolean;
  /** What came of "Check now", where there is something to say. */
  told: string | null;
  /** Why "Check now" failed. */
  refused: string | null;
  /** Whether the account asks for a second factor; null when nobody knows. */
  twoFactor: boolean | null;
}

const initial: BreachWatch = {
  status: null,
  error: null,
  checking: false,
  told: null,
  refused: null,
  twoFactor: null,
};

/** What the cloud service knows of one person's address. Each sign-in has a store of its own, so that no late answer
 * shows somebody else what is not theirs. */
export function createBreachWatch() {
  return createStore(initial, ({ get, set }) => {
    const changes = new Changes();

    async function fetch() {
      if (!get().status) set({ error: null }); // the page says that it reads, again
      invoke("account_two_factor_status").then(
        (twoFactor) => set({ twoFactor }),
        () => set({ twoFactor: null }),
      );
      try {
        const status = await changes.ask(() => invoke("breach_watch_status"));
        // What was said of a check no longer holds once that has run.
        const hasRun = status.checked_at !== get().status?.checked_at;
        set({ status, error: null, ...(hasRun && { told: null }) });
      } catch (error) {
        set({ error: errorText(error) });
      }
    }

    async function checkNow() {
      set({ checking: true, told: null, refused: null });
      try {
        const { status, message } = await changes.make(() => invoke("breach_watch_check_now"));
        set({
          status,
          error: null,
          told: message ?? (status.state === "waiting" ? ASKED : null),
        });
      } catch (error) {
        set({ refused: errorText(error) });
      }
      set({ checking: false });
    }

    return { fetch, checkNow };
  });
}

const ASKED = "Asked. The check runs within the hour; this page shows it when it is done.";
