import { invoke } from "../core/call";
import { uncheckedFolders } from "../formats/exclusions";
import { showList } from "../formats/lists";
import { nameOf, showName } from "../formats/paths";
import { createAnswer } from "./answer";
import { confirmation } from "./confirmation";

/** Files that people marked safe and folders that are never scanned, newest first. */
export const exclusions = createAnswer(() => invoke("list_exclusions"));

/** Exclusions from before the protection service took over. They are not in force. */
export const carriedOver = createAnswer(() => invoke("carried_over_exclusions"));

/** The folders in which real-time protection checks what arrives. */
export const watchedFolders = createAnswer(() => invoke("get_watched_folders"));

/** Asks before a folder is excluded, and says what then isn't checked any more. */
export async function mayExclude(folder: string): Promise<boolean> {
  await watchedFolders.fetch();
  const watched = watchedFolders.get().value;
  const unchecked = watched && uncheckedFolders([folder], watched).map(nameOf);
  const where = unchecked ? `in ${showList(unchecked)}` : "there";
  const arriving = unchecked?.length === 0 ? "" : ` Files that arrive ${where} will not be checked either.`;
  return confirmation.ask({
    title: `Exclude ${showName(nameOf(folder))}?`,
    body: `No scan will look into ${showName(folder)} any more.${arriving} You can undo this in Settings.`,
    confirm: "Exclude",
    tone: "danger",
  });
}
