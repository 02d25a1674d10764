import type { App } from "../../core/features/software";

/** Tells a program, or a request about it, from others. */
export function keyOf(app: { id?: string; package?: string; for_this_user: boolean }): string {
  return `${(app.id ?? app.package ?? "").toLowerCase()}|${app.for_this_user}`;
}

export function wantsUpdate({ status }: App): boolean {
  return status === "security_update" || status === "end_of_life" || status === "update_available";
}

/** Whether it can be updated from here: by "Update all", or by a button of its own. */
export function mayUpdate(app: App, all: boolean): boolean {
  if (!app.offer || app.ignored || !wantsUpdate(app)) return false;
  return !app.offer.new_major || (!all && app.status === "end_of_life");
}
