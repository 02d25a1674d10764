import { errorText, invoke } from "../core/call";
import type { QuarantineItem } from "../core/features/quarantine";
import { createStore } from "../core/store";
import { Changes } from "./changes";
import { protection } from "./protection";

export interface QuarantineState {
  /** Newest first. */
  items: QuarantineItem[];
  isLoading: boolean;
  /** Whether the list has come once. */
  loaded: boolean;
  error: string | null;
  /** The id of the file that `error` is about; null when the list could not be read. */
  errorId: string | null;
  /** Goes up with every file that left the quarantine, for what depends on it. */
  changes: number;
  /** The paths of the file that people had restored last: from where it was taken, and where it is. */
  restored: { from: string; to: string } | null;
}

const initial: QuarantineState = {
  items: [],
  isLoading: false,
  loaded: false,
  error: null,
  errorId: null,
  changes: 0,
  restored: null,
};

/** The files that are held in quarantine. */
export const quarantine = createStore(initial, ({ get, set }) => {
  const changes = new Changes();
  const toRestore = new Set<string>();

  async function fetch() {
    set({ isLoading: !get().loaded });
    try {
      const items = await changes.ask(() => invoke("get_quarantine_items"));
      set({ items, loaded: true, isLoading: false });
      // Why a file could not leave stays told beside it.
      if (!items.some(({ id }) => id === get().errorId)) set({ error: null, errorId: null });
    } catch (error) {
      set({ isLoading: false, error: errorText(error), errorId: null });
    }
  }

  /** Takes a file off the list at once, then has it leave. When that fails, it is back and says why. */
  async function letGo(id: string, make: () => Promise<void>) {
    const items = get().items.filter((item) => item.id !== id);
    set({ items, error: null, errorId: null, restored: null });
    try {
      await changes.make(make);
    } catch (error) {
      await fetch();
      set({ error: errorText(error), errorId: id });
      return;
    }
    set({ changes: get().changes + 1 });
    await fetch();
  }

  return {
    fetch,
    /** Whether people had it restored: on its way back a file is in no list, and not deleted. */
    isToRestore: (id: string) => toRestore.has(id),
    remove(itemId: string) {
      toRestore.delete(itemId);
      return letGo(itemId, () => invoke("delete_quarantine_item", { itemId }));
    },
    async restore(itemId: string) {
      toRestore.add(itemId);
      const from = get().items.find(({ id }) => id === itemId)?.original_path;
      await letGo(itemId, async () => {
        await invoke("restore_quarantine_item", { itemId });
        const to = from && (await placeOfRestored(from));
        if (to) set({ restored: { from, to } });
      });
      await protection.fetch();
    },
  };
});

/** Where the file is that has just come back: the newest exclusion for one of its names is its own. */
async function placeOfRestored(from: string): Promise<string | undefined> {
  const exclusions = await invoke("list_exclusions").catch(() => []);
  const names = (path: string) => [path, path.replace(/ \(restored( \d+)?\)(?=[^/]*$)/, "")];
  return exclusions.find(({ kind, path }) => kind === "file" && names(path).includes(from))?.path;
}
