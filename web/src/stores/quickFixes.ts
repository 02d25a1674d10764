import { invoke, listen } from "../core/call";
import type { QuickFix } from "../core/features/performance";
import { goTo } from "../core/router";
import { createStore } from "../core/store";

/** In their order, with their names. */
export const QUICK_FIXES: Record<QuickFix, string> = {
  graphics_driver: "Restart graphics driver",
  dns_cache: "Flush DNS cache",
  explorer: "Restart Windows Explorer",
};

const COUNTS_FOR_MS = 30_000;

const initial = { fix: null as QuickFix | null, at: 0 };

/** The quick fix that something outside the window asked for last. The Performance page carries it out. */
export const quickFixRequest = createStore(initial, ({ get, set }) => {
  function open(asked: string | null) {
    if (asked === null || !Object.hasOwn(QUICK_FIXES, asked)) return;
    set({ fix: asked as QuickFix, at: Date.now() });
    goTo("/performance");
  }
  const takePending = () => invoke("take_quick_fix_request").catch(() => null);

  return {
    /** Opens the page for every request, until the returned function is called. */
    watch() {
      void takePending().then(open);
      return listen("app://quick-fix", (asked) => {
        open(asked);
        // It also waits there: taken now, a reload does not repeat it.
        void takePending();
      });
    },

    /** Gives it once, and only soon after it was made. */
    take(): QuickFix | null {
      const { fix, at } = get();
      set(initial);
      return Date.now() - at <= COUNTS_FOR_MS ? fix : null;
    },
  };
});
