import type { WatchedFolder } from "../core/features/protection";
import { liesIn } from "./paths";

/** Where files arrive unchecked when these folders are excluded: watched folders, and excluded ones within those. */
export function uncheckedFolders(excluded: string[], watched: WatchedFolder[]): string[] {
  const unchecked = watched.flatMap(({ folder, place }) =>
    excluded.some((each) => liesIn(place, each)) ? [folder] : excluded.filter((each) => liesIn(each, place)),
  );
  return [...new Set(unchecked)];
}
