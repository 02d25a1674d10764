import type { AppCommands, PlatformInfo } from "../../../src/core/features/app";
import { asked, hoursAgo } from "../asked";

const empty = asked.get("list") === "empty";

/** With &cloud=none the build has no cloud service. With &start the program goes on starting, with &start=failed it can't. */
export const answers: AppCommands = {
  startup_status: () => ({
    ready: !asked.has("start"),
    failed: asked.get("start") === "failed" ? "the local store could not be opened." : null,
  }),
  platform_info: () => ({ arch: "x86_64", os: (asked.get("os") ?? "macos") as PlatformInfo["os"] }),
  has_cloud_service: () => asked.get("cloud") !== "none",
  take_pending_page: () => null,
  report_problems: ({ problems }) => console.log("Reported:", problems),
  show_notification: (notification) => console.log("Notified:", notification),
  open_folder() {
    throw "That is not a folder on this computer.";
  },
  get_app_version: () => "0.4.16",
  get_app_stats: () => ({
    threats_blocked: empty ? 0 : 12,
    malware_detected: empty ? 0 : 9,
    scans_completed: empty ? 0 : 41,
    files_monitored: empty ? 0 : 1284911,
  }),
  get_activity_log: () =>
    empty
      ? []
      : [
          {
            id: "deed",
            kind: "file.deleted",
            status: "recycle_bin",
            done: true,
            message: "keygen.exe, found as Malware.Known.Signature, went to the Recycle Bin",
            at: hoursAgo(100),
          },
        ],
};
