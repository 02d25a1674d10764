import { showName } from "./paths";

/** "Downloads, Desktop and Documents". Joined by hand: the window would wait for the language data of Intl.ListFormat. */
export function showList(names: string[]): string {
  const shown = names.map(showName);
  const last = shown.pop() ?? "";
  return shown.length > 0 ? `${shown.join(", ")} and ${last}` : last;
}
