import type {
  ScanCommands,
  ScanHistoryEntry,
  ScanProgress,
  ScanSchedule,
  ScanType,
  ThreatInfo,
} from "../../../src/core/features/scans";
import { asked, hoursAgo, many } from "../asked";
import { quarantinedIds, threats } from "../threats";

/** &scan=running, paused, asking, silent, findings, settled, clean, unread, stopped or nothing */
const state = asked.get("scan") ?? "";

const progress: ScanProgress = {
  status: state === "paused" ? "paused" : state ? "scanning" : "idle",
  scan_type: "quick",
  progress: state ? 62.4 : 0,
  files_scanned: state ? 11204 : 0,
  current_file: state
    ? "/Users/rosa/Documents/Clients/Halvorsen/2024/Contracts/Signed/lease-agreement-final.pdf"
    : "",
  cloud_unchecked: 0,
  not_checked: 0,
  skipped_folders: 0,
  ...found(["running", "paused", "asking"].includes(state) ? threats.slice(0, 5) : []),
  ...(state === "asking" && { progress: 99, files_scanned: 18204, cloud_left: 12250 }),
};

function found(some: ThreatInfo[]) {
  const ids = some.map(({ id }) => id);
  return {
    threats: some,
    quarantined_ids: ids.filter((id) => quarantinedIds.includes(id)),
    reviewable_ids: ids.filter((id) => !quarantinedIds.includes(id)),
  };
}

/** What a scan comes to after its first answer. */
const ENDS: Record<string, Partial<ScanProgress>> = {
  findings: { ...found(many(threats)), not_checked: 12, cloud_unchecked: 40, skipped_folders: 3 },
  settled: found(threats.slice(4, 6)),
  clean: {},
  unread: { not_checked: 12, skipped_folders: 3 },
  stopped: { status: "cancelled", files_scanned: 4210, progress: 23 },
  nothing: { files_scanned: 0 },
};
let timesAsked = 0;

function begin(scanType: ScanType) {
  Object.assign(progress, {
    status: "scanning",
    scan_type: scanType,
    progress: 0,
    files_scanned: 0,
    ...found([]),
  });
  const timer = setInterval(() => {
    if (progress.status === "scanning") {
      progress.progress += 1;
      progress.files_scanned += 182;
    }
    if (progress.progress >= 60) Object.assign(progress, found(threats));
    if (progress.progress >= 100) Object.assign(progress, { status: "completed", duration: 10 });
    if (!["scanning", "paused"].includes(progress.status)) clearInterval(timer);
  }, 100);
  return `${scanType}_scan_started`;
}

const scan = (
  scan_type: string,
  hours: number,
  files_scanned: number,
  duration: number,
  more: Partial<ScanHistoryEntry> = {},
): ScanHistoryEntry => ({
  scan_type,
  started_at: hoursAgo(hours),
  completed_at: hoursAgo(hours),
  files_scanned,
  threats_found: 0,
  duration,
  not_checked: 0,
  skipped_folders: 0,
  status: "completed",
  ...more,
});
const scans = [
  scan("quick", 2, 18204, 134),
  scan("usb", 26, 312, 4, { status: "drive_removed" }),
  scan("quick", 98, 18190, 129, { threats_found: 2 }),
  scan("full", 219, 1284911, 4325, { not_checked: 12 }),
  scan("quick", 270, 17934, 151, { status: "stopped" }),
];

const schedule: ScanSchedule = {
  enabled: true,
  scan_type: "quick",
  frequency: "weekly",
  time: "12:00",
  day_of_week: 1,
};

export const answers: ScanCommands = {
  start_scan: ({ scanType }) => begin(scanType),
  start_custom_scan: () => begin("custom"),
  recheck_findings: () => (begin("recheck"), 3),
  get_scan_progress() {
    timesAsked++;
    if (state === "silent" && timesAsked > 1) throw "The protection service did not answer.";
    const end = ENDS[state];
    if (end && timesAsked === 2)
      Object.assign(progress, {
        status: "completed",
        progress: 100,
        files_scanned: 18204,
        duration: 134,
        ...end,
      });
    return progress;
  },
  pause_scan: () => void (progress.status = "paused"),
  resume_scan: () => void (progress.status = "scanning"),
  cancel_scan: () => void (progress.status = "cancelled"),
  get_scan_history: () => many(scans),
  get_scan_schedule: () => ({ ...schedule, saved: true, next_run: hoursAgo(-70), owed: false }),
  set_scan_schedule: ({ config }) => void Object.assign(schedule, config),
};
