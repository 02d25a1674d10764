import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** The kept versions of files, and their figures. */
export const backups = createAnswer(async () => {
  const [stats, entries] = await Promise.all([invoke("get_backup_stats"), invoke("list_backups")]);
  return { stats, entries };
});
