import { invoke } from "../core/call";
import { createStore } from "../core/store";
import { createAnswer } from "./answer";

/** The kept versions of files, and their figures. */
export const backups = createAnswer(async () => {
  const [stats, entries] = await Promise.all([invoke("get_backup_stats"), invoke("list_backups")]);
  return { stats, entries };
});

/** What was done last, or why it failed. */
export interface Told {
  /** The file that it is about, where that is listed. */
  path: string | null;
  text: string;
  isError: boolean;
}

const initial = {
  /** The version that is being restored or deleted: "v2 /home/anna/plan.txt". */
  busy: null as string | null,
  told: null as Told | null,
};

/** The work on the versions. It goes on while people look at another page, and tells them when they come back. */
export const backupWork = createStore(initial, ({ set }) => ({ tell: (told: Told | null) => set({ told }) }));
