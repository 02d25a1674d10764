import { showName } from "./paths";

/** "Downloads, Desktop and Documents" */
export function showList(names: string[]): string {
  return joinWithAnd(names.map(showName));
}

/** By hand: the window would wait for the language data of Intl.ListFormat. */
export function joinWithAnd(texts: string[]): string {
  const last = texts.at(-1) ?? "";
  return texts.length > 1 ? `${texts.slice(0, -1).join(", ")} and ${last}` : last;
}
