import type {
  IntegrityReport,
  ModuleStatus,
  OverallStatus,
  ProtectionCommands,
  ProtectionStatus,
} from "../../../src/core/features/protection";
import { asked, hoursAgo } from "../asked";

const empty = asked.get("list") === "empty";
/** With &offline there is no word from the cloud service. */
const offline = asked.has("offline");

/** &status=protected, partial, at-risk, threats, attention or disabled; unread without counts, alerts during an attack.
 * With &broken a module does not run, and with &blocked it may not look into some folders. */
const status = asked.get("status") ?? "protected";
const OVERALL: Record<string, OverallStatus> = { unread: "protected", alerts: "threats" };
const SCORES: Record<string, number> = {
  partial: 66,
  threats: 40,
  alerts: 40,
  "at-risk": 33,
  attention: 70,
  disabled: 0,
};

const realtime: ModuleStatus = {
  id: "realtime",
  name: "Real-Time Protection",
  enabled: true,
  status: "active",
};
const modules: ModuleStatus[] = [
  realtime,
  { id: "ransomware", name: "Ransomware Alert", enabled: true, status: "active" },
  { id: "usb-guard", name: "USB Guard", enabled: true, status: "active" },
  { id: "webcam", name: "Webcam Alert", enabled: false, status: "unavailable" },
  { id: "process", name: "Process Monitor", enabled: false, status: "unavailable" },
];
const waiting = { threats: 5, alerts: 1 }[status] ?? 0;
const off = { partial: 1, "at-risk": 2, disabled: 3 }[status] ?? 0;
for (const module of modules.slice(3 - off, 3)) {
  module.enabled = asked.has("broken");
  module.status = asked.has("broken") ? "error" : "inactive";
}

const protection = (): ProtectionStatus => ({
  overall_status: OVERALL[status] ?? (status as OverallStatus),
  security_score: SCORES[status] ?? 100,
  unresolved_threats: waiting,
  findings:
    status === "unread"
      ? null
      : {
          total: 12 + waiting,
          quarantined: 9,
          needs_action: waiting,
          marked_safe: 1,
          restored: 0,
          gone: 1,
          cleared: 1,
          blocked_by_windows: 0,
          alerts_to_review: status === "alerts" ? 2 : 0,
          to_check: status === "attention" ? 2 : 0,
        },
  real_time_protection: realtime.enabled,
  runs_in_app: true,
  definition_version: offline ? "" : "4,812,377 known threats",
  last_definition_update: offline ? "" : hoursAgo(0.2),
  known_threats: offline ? null : 4812377,
  modules,
  blocked_folders: asked.has("blocked") ? ["Documents", "Music"] : [],
});

function turn(id: string, enabled: boolean): ProtectionStatus {
  const module = modules.find((each) => each.id === id);
  if (module) Object.assign(module, { enabled, status: enabled ? "active" : "inactive" });
  return protection();
}

const home = (...names: string[]) => names.map((name) => `/Users/rosa/${name}`);

function integrity(): IntegrityReport {
  // &integrity=changed, none or watched
  const state = asked.get("integrity");
  const programs = state === "none" ? [] : ["Quelvane", "Quelvane Helper"];
  const checks = programs.map((name, at): IntegrityReport["checks"][number] => {
    const changed = state === "changed" && at === 0;
    return {
      file: `/Applications/Quelvane.app/Contents/MacOS/${name}`,
      expected_hash: "a1".repeat(32),
      actual_hash: (changed ? "b2" : "a1").repeat(32),
      status: changed ? "Modified" : "Ok",
    };
  });
  const failed = checks.filter((each) => each.status !== "Ok").length;
  return {
    checks,
    total: checks.length,
    passed: checks.length - failed,
    failed,
    tampered: failed > 0 || state === "watched",
    suspicious_processes: state === "watched" ? ["Wireshark", "ghidra"] : [],
  };
}

export const answers: ProtectionCommands = {
  get_protection_status: protection,
  toggle_protection_module: ({ moduleId, enabled }) => turn(moduleId, enabled),
  toggle_real_time_protection: ({ enabled }) => turn("realtime", enabled),
  get_module_coverage: () => [
    {
      id: "realtime",
      watches: [...home("Downloads", "Desktop", "Documents"), "/tmp"],
      how: "Checks each file as it is created or changed in these folders, and asks Quelvane's threat database about programs and scripts. A known threat is moved to quarantine; anything else suspicious is reported for you to decide.",
      alerts: empty ? 0 : 2,
      last_alert: empty ? null : hoursAgo(250),
    },
    {
      id: "ransomware",
      watches: home("Documents", "Pictures", "Desktop", "Videos", "Music"),
      how: "Warns when many different files in one of these folders change or are renamed within 10 seconds and then look encrypted, or when files are given an extension ransomware is known for. It alerts; it does not block.",
      alerts: 0,
      last_alert: null,
    },
    {
      id: "usb-guard",
      watches: ["USB sticks and USB hard disks, when they are plugged in"],
      how: "Scans each new USB drive up to 6 folders deep and quarantines known threats.",
      alerts: empty ? 0 : 1,
      last_alert: empty ? null : hoursAgo(1300),
    },
  ],
  get_watched_folders: () =>
    [...home("Downloads", "Desktop", "Documents"), "/tmp"].map((folder) => ({ folder, place: folder })),
  update_definitions: () => "4,812,377 known threats",
  verify_integrity: integrity,
  open_mac_settings() {
    throw "Could not open System Settings: No such file or directory";
  },
  get_ai_engine_status: () => ({ loaded: true }),
};
