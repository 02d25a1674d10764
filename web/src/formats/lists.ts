import { showName } from "./paths";

const SENTENCES = new Intl.ListFormat("en-GB");

/** "Downloads, Desktop and Documents" */
export function showList(names: string[]): string {
  return SENTENCES.format(names.map(showName));
}
