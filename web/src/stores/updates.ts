import { errorText, invoke, listen } from "../core/call";
import type { ReleaseNote, UpdateStatus } from "../core/features/updates";
import { createStore } from "../core/store";

export interface UpdatesState {
  /** Null until it is known. */
  status: UpdateStatus | null;
  /** "Later" was chosen. */
  bannerDismissed: boolean;
  /** Why the last check, download or change of the switch failed. */
  actionError: string | null;
  /** An install was asked for, and the program has not restarted yet. */
  installing: boolean;
  installError: string | null;
  /** The published versions; null until they were loaded once. */
  releases: ReleaseNote[] | null;
  releasesLoadedAt: string | null;
  releasesError: string | null;
}

const initial: UpdatesState = {
  status: null,
  bannerDismissed: false,
  actionError: null,
  installing: false,
  installError: null,
  releases: null,
  releasesLoadedAt: null,
  releasesError: null,
};

/** A restart takes less. After that long, people may try again. */
const LONGEST_RESTART_MS = 30_000;

/** The program's own update. The core tells of every change; the banner, the menu, the settings and the page "What's
 * new" show the same. */
export const updates = createStore(initial, ({ get, set }) => {
  let stopListening: (() => void) | null = null;
  let heard = 0;

  function hear(status: UpdateStatus) {
    heard++;
    const found = status.phase === "available" && get().status?.phase === "checking";
    set(found ? { status, bannerDismissed: false } : { status });
  }

  /** Takes an answer, unless the core has told of something newer meanwhile. */
  async function take(question: Promise<UpdateStatus>) {
    const before = heard;
    const status = await question;
    if (heard === before) set({ status });
  }

  async function act(question: () => Promise<UpdateStatus>) {
    set({ actionError: null });
    try {
      await take(question());
    } catch (error) {
      set({ actionError: errorText(error) });
    }
  }

  return {
    /** Once for each window. */
    async init() {
      stopListening ??= listen("update://status", hear);
      await take(invoke("update_status")).catch(() => {});
    },

    async check() {
      set({ installError: null });
      await act(() => invoke("update_check"));
      if (!get().actionError) set({ bannerDismissed: false });
    },

    async download() {
      set({ bannerDismissed: false, installError: null });
      await act(() => invoke("update_download"));
    },

    async install() {
      if (get().installing) return;
      set({ actionError: null, installError: null, installing: true });
      try {
        await invoke("update_install");
        setTimeout(() => set({ installing: false }), LONGEST_RESTART_MS);
      } catch (error) {
        // The banner tells it, also to those who chose "Later" before.
        set({ installError: errorText(error), installing: false, bannerDismissed: false });
      }
    },

    dismissBanner() {
      set({ bannerDismissed: true, installError: null });
    },

    setAutoCheck: (enabled: boolean) => act(() => invoke("update_set_auto_check", { enabled })),

    async dismissWhatsNew() {
      await take(invoke("update_dismiss_whats_new")).catch(() => {});
    },

    async fetchReleases() {
      set({ releasesError: null });
      try {
        const releases = await invoke("get_release_notes");
        set({ releases, releasesLoadedAt: new Date().toISOString() });
      } catch (error) {
        set({ releasesError: errorText(error) });
      }
    },
  };
});
