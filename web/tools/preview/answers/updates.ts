import type {
  ReleaseNote,
  UpdateCommands,
  UpdatePhase,
  UpdateStatus,
} from "../../../src/core/features/updates";
import { asked, hoursAgo, many } from "../asked";

/** &update=idle, checking, available, downloading, ready or error. With &cut the last download failed, with &notinstalled
 * the last install did, with &blocked another account has to update. &updated shows what is new after one
 * (&updated=notes: kept from before it). */
const phase = (asked.get("update") ?? "up_to_date") as UpdatePhase;
const isOffered = ["available", "downloading", "ready"].includes(phase);

const NOTES = `## New

- **Backups.** Keep versions of a file, and get one back after something changed it.
- **Privacy.** See whether the email address of your account is in a known data breach.

## Better

- A Full Scan reads files that did not change only once a month.
- Long paths keep their ending, so that a file's kind can always be seen.`;

const status: UpdateStatus = {
  phase,
  current_version: "0.4.16",
  available: isOffered ? { version: "0.4.17", date: "2025-03-07", notes: NOTES } : null,
  progress: phase === "downloading" ? 38 : phase === "ready" ? 100 : null,
  error:
    phase === "error"
      ? "Could not check for updates. Check your internet connection and try again."
      : asked.has("cut")
        ? "The update did not download or did not verify, so nothing was installed. Try again in a few minutes. Reference QV-1A2B3C."
        : null,
  blocked: asked.has("blocked")
    ? "This account may not change Quelvane's program. The account anna can update it."
    : null,
  not_installed: asked.has("notinstalled")
    ? "Version 0.4.17 did not install the last time it was tried. Try again from here. If it still does not install, write to support@quelvane.invalid. Reference QV-4D5E6F."
    : null,
  last_checked_at: phase === "idle" ? null : hoursAgo(0.1),
  auto_check: true,
  service_updates: false,
  whats_new_from: asked.has("updated") ? "0.4.15" : null,
  whats_new_notes: asked.get("updated") === "notes" ? NOTES : null,
};

const RELEASES: ReleaseNote[] = [
  ...(isOffered ? [{ version: "0.4.17", published_at: "2025-03-07", notes: NOTES }] : []),
  {
    version: "0.4.16",
    published_at: "2025-02-28",
    notes: `Scans now follow a schedule, and go on after the computer slept.

## Fixed

- A drive that was removed during its scan no longer counts as clean.
- Restoring a file gives back its date as well.`,
  },
  {
    version: "0.4.15",
    published_at: "2025-02-07",
    notes: `- Quarantine shows where each file came from.
- The window opens faster on computers with a long scan history.`,
  },
];

export const answers: UpdateCommands = {
  update_status: () => status,
  update_check: () => status,
  update_download: () => status,
  update_install() {
    throw "No space left on device (os error 28)";
  },
  update_set_auto_check: ({ enabled }) => Object.assign(status, { auto_check: enabled }),
  update_dismiss_whats_new: () => Object.assign(status, { whats_new_from: null }),
  get_release_notes: () => many(RELEASES),
};
