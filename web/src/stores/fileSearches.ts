import { errorText, invoke, listen } from "../core/call";
import type {
  Deleting,
  Duplicates,
  DuplicateGroup,
  FileSearchProgress,
  FileTool,
  LargeFiles,
  ListedFile,
} from "../core/features/cleanup";
import { createStore, type Store } from "../core/store";
import { tellMoved, tellNotMoved, type Moved } from "../formats/fileSearches";

export interface FileSearch<Found> {
  running: boolean;
  progress: FileSearchProgress | null;
  /** Why the last search did not run, or could not be stopped. */
  error: string | null;
  /** What the last search found, without what was moved since. */
  found: Found | null;
  moving: boolean;
  /** What the last move came to. */
  moved: Moved | null;
}

const idle = { running: false, progress: null, error: null, found: null, moving: false, moved: null };

/** What one question to the core may name. */
const MOST_IDS = 1000;

/** What both searches can do. `without` gives what was found without the files of some ids. */
function searching<Found>(
  tool: FileTool,
  { get, set }: Store<FileSearch<Found>>,
  without: (found: Found, ids: Set<string>) => Found,
) {
  return {
    /** Gives what was found; null when the search did not run or people chose no folder. */
    async search(ask: () => Promise<Found | null>): Promise<Found | null> {
      if (get().running) return null;
      set({ running: true, progress: null, error: null, moved: null });
      const stopListening = listen("files://progress", (progress) => {
        if (progress.tool === tool) set({ progress });
      });
      const found = await ask().catch((error) => {
        set({ error: errorText(error) });
        return null;
      });
      stopListening();
      set({ running: false, progress: null, ...(found && { found }) });
      return found;
    },

    async stop() {
      try {
        await invoke("stop_file_search", { tool });
      } catch (error) {
        set({ error: errorText(error) });
      }
    },

    /** Moves files to the recycle bin. */
    async move(files: ListedFile[]) {
      if (get().moving) return;
      set({ moving: true });
      const all: Deleting = { deleted: [], not_deleted: [], freed_bytes: 0 };
      try {
        for (let at = 0; at < files.length; at += MOST_IDS) {
          const ids = files.slice(at, at + MOST_IDS).map(({ id }) => id);
          const { deleted, not_deleted, freed_bytes } = await invoke("delete_found_files", { tool, ids }).catch(
            (error): Deleting => {
              if (at === 0) throw error;
              // The files before these are in the bin already.
              return { deleted: [], not_deleted: ids.map((id) => ({ id, why: errorText(error) })), freed_bytes: 0 };
            },
          );
          all.deleted.push(...deleted);
          all.not_deleted.push(...not_deleted);
          all.freed_bytes += freed_bytes;
        }
        set({ moved: tellMoved(files, all) });
      } catch (error) {
        set({ moved: tellNotMoved(files, errorText(error)) });
      }
      const gone = new Set(all.deleted);
      const { found } = get();
      set({ moving: false, found: found && gone.size > 0 ? without(found, gone) : found });
    },
  };
}

interface LargeFileSearch extends FileSearch<LargeFiles> {
  /** The smallest size that is looked for. */
  megabytes: number;
  /** The ids of the chosen files. */
  chosen: string[];
}

const noLargeFiles: LargeFileSearch = { ...idle, megabytes: 100, chosen: [] };

/** The search for large files. It goes on while people look at other pages. */
export const largeFiles = createStore(noLargeFiles, (store) => {
  const { search, ...rest } = searching<LargeFiles>("large", store, (found, gone) => ({
    ...found,
    files: found.files.filter(({ id }) => !gone.has(id)),
  }));
  return {
    ...rest,
    /** Without a drive people choose a folder. */
    async find(drive: string | null) {
      const { megabytes } = store.get();
      if (await search(() => invoke("find_large_files", { drive, minMb: megabytes })))
        store.set({ chosen: [] });
    },
    choose(id: string, chosen: boolean) {
      const others = store.get().chosen.filter((each) => each !== id);
      store.set({ chosen: chosen ? [...others, id] : others });
    },
  };
});

interface DuplicateSearch extends FileSearch<Duplicates> {
  /** By a group's id that of the copy that stays, where it is not the first one. */
  kept: Record<string, string | undefined>;
}

const noDuplicates: DuplicateSearch = { ...idle, kept: {} };

/** The search for files with the same content. It goes on like the other one. */
export const duplicateFiles = createStore(noDuplicates, (store) => {
  const { search, ...rest } = searching<Duplicates>("duplicates", store, (found, gone) => ({
    ...found,
    groups: found.groups
      .map((group) => ({ ...group, files: group.files.filter(({ id }) => !gone.has(id)) }))
      .filter(({ files }) => files.length > 1),
  }));
  return {
    ...rest,
    async find(choose: boolean) {
      if (await search(() => invoke("find_duplicate_files", { choose }))) store.set({ kept: {} });
    },
    keep(group: string, copy: string) {
      store.set({ kept: { ...store.get().kept, [group]: copy } });
    },
  };
});

/** The copy of a group that stays. */
export function keptCopy(group: DuplicateGroup, kept: DuplicateSearch["kept"]): ListedFile {
  return group.files.find(({ id }) => id === kept[group.id]) ?? group.files[0]!;
}
