import { showName } from "./paths";

/** "Downloads, Desktop and Documents" */
export function showList(names: string[]): string {
  const shown = names.map(showName);
  const last = shown.pop() ?? "";
  return shown.length > 0 ? `${shown.join(", ")} and ${last}` : last;
}
