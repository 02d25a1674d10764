// What the core that core.js pretends answers about scans and what they found. The address says how things stand:
//   /scan?scan=running, paused, silent, findings, settled, clean, unread, stopped or nothing
//   /quarantine?list=empty, reviews or long (10,000 rows)
const RECORDED = [
  [
    "critical",
    "Ransomware",
    "YARA.Ransomware.FileExtension.Warning",
    "Documents/Clients/HOW_TO_RECOVER_FILES.txt",
  ],
  ["high", "Dropper", "YARA.Suspicious.PowerShell.Download", "Downloads/invoice_0325.ps1"],
  [
    "high",
    "Cloud",
    "Cloud.Known.Signature",
    "PDF Converter.app/Contents/Library/LoginItems/Helper.app/MacOS/PDF Helper",
  ],
  [
    "medium",
    "Suspicious",
    "YARA.Suspicious.Script.Obfuscation",
    "Downloads/Old installers from the studio laptop/2019/Printer/setup-helper.hta",
  ],
  ["critical", "Malware", "Malware.Known.Signature", "Downloads/eicar.com.txt"],
  ["critical", "Malware", "Malware.Known.Signature", "Downloads/archive-2.zip"],
  ["high", "Dropper", "YARA.Suspicious.Double.Extension", "Downloads/photo\u202Egpj.exe"],
];
const HOUR = 3600e3;
const hoursAgo = (hours) => new Date(Date.now() - hours * HOUR).toISOString();

const threats = RECORDED.map(([severity, threat_type, name, path], at) => ({
  id: `threat-${at}`,
  name,
  path: `/Users/rosa/${path}`,
  severity,
  threat_type,
  detected_at: hoursAgo(at * 30),
  verdict: threat_type === "Malware" ? "malicious" : "suspicious",
}));
const quarantinedIds = ["threat-4", "threat-5"];

function scanAnswers(asked) {
  const state = asked.get("scan") ?? "";
  const list = asked.get("list") ?? "";
  const many = (rows) =>
    list === "empty"
      ? []
      : list === "long"
        ? Array.from({ length: 10_000 }, (_, at) => ({ ...rows[at % rows.length], id: `row-${at}` }))
        : rows;

  const progress = {
    status: state === "paused" ? "paused" : state ? "scanning" : "idle",
    scan_type: "quick",
    progress: state ? 62.4 : 0,
    files_scanned: state ? 11204 : 0,
    current_file: state
      ? "/Users/rosa/Documents/Clients/Halvorsen/2024/Contracts/Signed/lease-agreement-final.pdf"
      : "",
    threats: [],
    quarantined_ids: [],
    reviewable_ids: [],
    cloud_unchecked: 0,
    not_checked: 0,
    skipped_folders: 0,
  };
  if (["running", "paused"].includes(state)) found(threats.slice(0, 5));

  function found(some) {
    progress.threats = some;
    progress.quarantined_ids = quarantinedIds.filter((id) => some.some((threat) => threat.id === id));
    progress.reviewable_ids = some.map(({ id }) => id).filter((id) => !quarantinedIds.includes(id));
  }

  /** What a scan comes to after its first answer. */
  const ends = {
    findings: () => (found(many(threats)), { not_checked: 12, cloud_unchecked: 40, skipped_folders: 3 }),
    settled: () => (found(threats.slice(4, 6)), {}),
    clean: () => ({}),
    unread: () => ({ not_checked: 12, skipped_folders: 3 }),
    stopped: () => ({ status: "cancelled", files_scanned: 4210, progress: 23 }),
    nothing: () => ({ files_scanned: 0 }),
  };
  let answers = 0;

  function begin(scanType) {
    Object.assign(progress, { status: "scanning", scan_type: scanType, progress: 0, files_scanned: 0 });
    found([]);
    const timer = setInterval(() => {
      if (progress.status === "scanning") {
        progress.progress += 1;
        progress.files_scanned += 182;
      }
      if (progress.progress >= 60) found(threats);
      if (progress.progress >= 100) Object.assign(progress, { status: "completed", duration: 10 });
      if (!["scanning", "paused"].includes(progress.status)) clearInterval(timer);
    }, 100);
    return `${scanType}_scan_started`;
  }

  const schedule = { enabled: true, scan_type: "quick", frequency: "weekly", time: "12:00", day_of_week: 1 };
  const exclusions = [
    { id: "a", kind: "folder", path: "/Users/rosa/Projects/renderer/node_modules", sha256: null },
    { id: "b", kind: "file", path: "/Users/rosa/Tools/build-tools.bat", sha256: "00" },
  ];
  const remove = (from, id) =>
    void from.splice(
      from.findIndex((each) => each.id === id),
      1,
    );
  const items = threats.slice(2, 6).map(({ id, name, path, severity, detected_at }, at) => ({
    id,
    file_name: path.split("/").pop(),
    original_path: path,
    threat_name: name,
    severity,
    quarantined_at: detected_at,
    size: 68 * 1000 ** at,
  }));
  const scans = [
    ["quick", 2, 18204, 134, 0],
    ["usb", 26, 312, 4, 0, "drive_removed"],
    ["quick", 98, 18190, 129, 2],
    ["full", 219, 1284911, 4325, 0, "completed", 12],
    ["quick", 270, 17934, 151, 0, "stopped"],
  ].map(
    ([scan_type, age, files_scanned, duration, threats_found, status = "completed", not_checked = 0]) => ({
      scan_type,
      started_at: hoursAgo(age),
      completed_at: hoursAgo(age),
      files_scanned,
      threats_found,
      duration,
      not_checked,
      skipped_folders: 0,
      status,
    }),
  );
  const detections = threats.map((threat, at) => ({
    ...threat,
    action: ["reported", "reported", "allowed", "restored", "quarantined", "quarantined", "cleared"][at],
    source: "scan:quick",
    still_there: [true, false][at],
  }));
  const waits = asked.get("status") === "threats";
  if (waits)
    for (const each of detections)
      if (!quarantinedIds.includes(each.id)) Object.assign(each, { action: "reported", still_there: true });
  if (list === "reviews")
    detections.unshift(
      {
        ...threats[0],
        id: "alert",
        name: "Ransomware Behavior Detected",
        threat_type: "ransomware",
        action: "alerted",
        source: null,
        review: "alert",
      },
      {
        ...threats[4],
        id: "gone",
        action: "reported",
        source: "realtime",
        still_there: false,
        review: "check",
      },
    );

  return {
    get_scan_progress() {
      answers++;
      if (state === "silent" && answers > 1) throw "The protection service did not answer.";
      if (ends[state] && answers === 2)
        Object.assign(
          progress,
          { status: "completed", progress: 100, files_scanned: 18204, duration: 134 },
          ends[state](),
        );
      return progress;
    },
    start_scan: ({ scanType }) => begin(scanType),
    start_custom_scan: () => begin("custom"),
    recheck_findings: () => (begin("recheck"), 3),
    pause_scan: () => void (progress.status = "paused"),
    resume_scan: () => void (progress.status = "scanning"),
    cancel_scan: () => void (progress.status = "cancelled"),
    get_scan_history: () => many(scans),
    get_scan_schedule: () => ({ ...schedule, saved: true, next_run: hoursAgo(-70), owed: false }),
    set_scan_schedule: ({ config }) => void Object.assign(schedule, config),
    trust_reported_threat: () => exclusions[1],
    exclude_reported_threat_folder: () => ({ exclusion: exclusions[0], cleared: [] }),
    quarantine_reported_threat: () => items[0],
    get_quarantine_items: () => many(items),
    restore_quarantine_item: ({ itemId }) => remove(items, itemId),
    delete_quarantine_item: ({ itemId }) => remove(items, itemId),
    get_findings: () =>
      many(detections).map((each) => ({
        ...each,
        state: waits && each.still_there ? "needs_action" : each.action,
      })),
    get_detection_history: () => many(detections),
    mark_detection_reviewed: ({ id }) => void delete detections.find((each) => each.id === id).review,
    open_folder() {
      throw "That is not a folder on this computer.";
    },
    list_exclusions: () => many(exclusions),
    add_excluded_folder: () => null,
    remove_exclusion: ({ id }) => remove(exclusions, id),
    carried_over_exclusions: () => (asked.has("carried") ? exclusions : []),
    keep_carried_over_exclusions: () => 2,
    forget_carried_over_exclusions: () => null,
    show_notification: (notification) => console.log("Notified:", notification),
  };
}
