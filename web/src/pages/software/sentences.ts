import type { App, AppStatus, SoftwareCheck, Unavailable, UpdateRequest } from "../../core/features/software";
import { isDate, readDate, showDateAndTime } from "../../formats/dates";
import { counted, showCount } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { wantsUpdate } from "./apps";

export const STATUS: Record<AppStatus, { label: string; tone: string }> = {
  security_update: { label: "Security update", tone: "critical" },
  end_of_life: { label: "Not supported anymore", tone: "critical" },
  update_available: { label: "Update available", tone: "warning" },
  newer_from_publisher: { label: "Newer version from the publisher", tone: "" },
  up_to_date: { label: "Up to date", tone: "" },
  not_known: { label: "Not known", tone: "" },
};

export function tellUnavailable(mark: Unavailable): string {
  switch (mark.kind) {
    case "no_winget":
      return "Software updates need Windows' App Installer, which this computer does not have. Install App Installer from the Microsoft Store, then check again.";
    case "not_windows":
      return "Software updates are checked on Windows only.";
    case "failed":
      return `winget did not answer: ${mark.message}`;
  }
}

/** "Checked 12 minutes ago" */
export function tellCheckTime(checkedAt: string, now = Date.now()): string {
  if (!isDate(checkedAt)) return "Checked at a time that could not be read";
  const minutes = Math.floor((now - readDate(checkedAt).getTime()) / 60_000);
  if (minutes < 1) return "Checked just now";
  if (minutes < 60) return `Checked ${counted(minutes, "minute")} ago`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `Checked ${counted(hours, "hour")} ago`;
  return `Checked ${showDateAndTime(checkedAt)}`;
}

/** How things stand, the most urgent first. */
export function tellCounts({ apps }: SoftwareCheck): { news: string | null; rest: string[] } {
  const count = (status: AppStatus) => apps.filter((app) => app.status === status && !app.ignored).length;
  const [security, updates] = [count("security_update"), count("update_available")];
  const ignored = apps.filter((app) => app.ignored).length;
  const news = [
    security > 0 && `${counted(security, "app has", "apps have")} a security update`,
    updates > 0 && `${counted(updates, "app can", "apps can")} be updated`,
  ].filter((each) => each !== false);
  const none = security + updates + count("end_of_life") === 0;
  return {
    news: news[0] ?? null,
    rest: [
      ...news.slice(1),
      ...(none ? ["No app winget knows has an update waiting"] : []),
      ...(ignored > 0 ? [`${showCount(ignored)} ignored`] : []),
    ],
  };
}

/** "1.2 → 1.3" */
export function tellVersions(app: App): string {
  const installed = app.installed ?? "version not known";
  const target = app.offer?.to ?? app.available;
  const settled = app.status === "up_to_date" || app.status === "not_known";
  return settled || !target || target === app.installed ? installed : `${installed} → ${target}`;
}

export function tellOwner({ publisher, for_this_user }: App): string {
  return [publisher && showName(publisher), for_this_user && "installed for you only"]
    .filter(Boolean)
    .join(" · ");
}

/** "CVE-2025-1, being exploited: A picture can run code" */
export function tellAdvisory({ cves, exploited, title }: NonNullable<App["advisory"]>): string {
  const reason = [...cves, ...(exploited ? ["being exploited"] : [])].join(", ");
  return reason ? `${reason}: ${title}` : title;
}

/** Why there is no button to update it. */
export function tellHint(app: App): string | null {
  if (app.ignored || !wantsUpdate(app)) return null;
  if (!app.offer) return "Update it from the app itself or from its publisher's website.";
  if (!app.offer.new_major || app.status === "end_of_life") return null;
  return "This is a new major version, which can change how the app works. Update it yourself when you're ready.";
}

export function tellPrograms(programs: string[]): string {
  return programs.map(showName).join(", ");
}

/** What became of a request. */
export function tellRequest({ state, to, attempts, last }: UpdateRequest): string {
  const message = last?.kind === "failed" ? last.message : null;
  switch (state) {
    case "waiting":
      return "Waiting to update.";
    case "running":
      return `Updating to ${to}…`;
    case "waiting_to_close": {
      const programs = last?.kind === "needs_close" ? tellPrograms(last.programs) : "it";
      return `Close ${programs} to update it. Save your work first. It updates once it is closed.`;
    }
    case "retry_later":
      return `${message ?? "It didn't update."} It will be tried again later.`;
    case "gave_up":
      return `${message ?? "It didn't update."} Tried ${attempts} times.`;
    case "refused":
      return message ?? "It was not updated.";
    case "updated":
      if (last?.kind !== "updated") return "Already up to date.";
      return `Updated to ${last.to}.${last.restart ? " Restart the computer to finish." : ""}`;
  }
}
