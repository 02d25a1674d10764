// What the core that core.js pretends answers about the protection besides its status. The address says how things
// stand:
//   /protection?integrity=changed, none or watched
function protectionAnswers(asked) {
  const state = asked.get("integrity");
  const empty = asked.get("list") === "empty";
  const home = (...names) => names.map((name) => `/Users/rosa/${name}`);
  const [program, helper] = ["Quelvane", "Quelvane Helper"].map(
    (name) => `/Applications/Quelvane.app/Contents/MacOS/${name}`,
  );
  const checks =
    state === "none"
      ? []
      : [
          { file: program, status: state === "changed" ? "Modified" : "Ok" },
          { file: helper, status: "Ok" },
        ];
  const failed = checks.filter(({ status }) => status !== "Ok").length;

  return {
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
        how: "Scans each new USB drive up to 6 folders deep and quarantines known threats. On a USB hard disk, only the kinds of file that can run are read.",
        alerts: empty ? 0 : 1,
        last_alert: empty ? null : hoursAgo(1300),
      },
    ],
    update_definitions: () => "4,812,377 known threats",
    verify_integrity: () => ({
      checks,
      total: checks.length,
      passed: checks.length - failed,
      failed,
      tampered: failed > 0 || state === "watched",
      suspicious_processes: state === "watched" ? ["Wireshark", "ghidra"] : [],
    }),
    open_mac_settings() {
      throw "Could not open System Settings: No such file or directory";
    },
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
}
