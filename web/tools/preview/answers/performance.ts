import type { PerformanceCommands, ProcessInfo } from "../../../src/core/features/performance";
import { asked } from "../asked";

const MB = 1024 ** 2;
const GB = 1024 ** 3;
/** With &os=windows everything that only Windows knows is there, too. */
const windows = asked.get("os") === "windows";
/** With &load=high the computer is slow. */
const busy = asked.get("load") === "high";

const process = (
  name: string,
  pid: number,
  cpu_percent: number,
  memory: number,
  can_end = true,
): ProcessInfo => ({
  name,
  pid,
  cpu_percent,
  memory_bytes: memory * MB,
  started_at: 1_741_300_000 + pid,
  can_end,
});
const processes = [
  process("film-render", 4121, busy ? 61.4 : 4.2, 3174),
  process("mail-indexer", 2944, busy ? 14.2 : 2.1, 802),
  process("WindowServer", 312, 1.9, 411, false),
  process("quelvane", 2207, 1.1, 148, false),
  process("ledger-sync", 2981, 0.9, 96),
  process("photo-library", 3340, 0.6, 1211),
  process("launchd", 1, 0.4, 22, false),
  process("backup-agent", 2210, 0.3, 64),
];

const startup = (name: string, own = false) => ({
  name,
  display_name: name,
  path: `/Users/rosa/.config/autostart/${name}.desktop`,
  arguments: "",
  enabled: true,
  publisher: "",
  scope: "user" as const,
  own,
});

const program = (name: string, last_opened: string | null, size: number) => ({
  name,
  version: "4.2",
  publisher: "Harbour Imaging",
  installed_on: "2022-02-14",
  size_bytes: size * MB,
  last_opened,
  for_this_user: false,
});
const driver = (name: string, category: string, status = "OK") => ({
  name,
  provider: "Harbour",
  version: "22.80.1",
  date: "2022-08-09",
  status,
  category,
});

export const answers: PerformanceCommands = {
  get_system_health: () => ({
    cpu_usage: 12.5,
    cpu_window_secs: 5,
    memory_usage: 61.3,
    memory_total_gb: 16,
    memory_used_gb: 9.8,
    disk_usage: 48.2,
    disk_total_gb: 465.6,
    disk_used_gb: 224.4,
    disk_drive: "/",
    disk_total_bytes: 499_934_192_435,
    disk_used_bytes: 240_947_665_306,
  }),
  get_memory_info: () => ({ total_bytes: 16 * GB, used_bytes: 7.4 * GB, usage_percent: 46.2 }),
  diagnose_slowness: () => ({
    cpu_usage_percent: busy ? 91 : 12,
    memory_usage_percent: busy ? 88 : 46.2,
    memory_total_bytes: 16 * GB,
    memory_used_bytes: busy ? 14.1 * GB : 7.4 * GB,
    top_cpu_processes: processes,
    top_memory_processes: [...processes].sort((a, b) => b.memory_bytes - a.memory_bytes),
    startup_count: 3,
    issues: busy
      ? [
          "High CPU usage: 91% — heavy processes are running",
          "High memory usage: 88% — consider closing unused apps",
        ]
      : ["System looks healthy — no significant bottlenecks detected"],
  }),
  end_process: ({ name }) => ({
    status: "refused",
    message:
      `This computer did not let Quelvane end ${name}. It may belong to the system or to another account, which needs ` +
      "an administrator.",
  }),
  get_startup_list: () => [startup("backup-agent"), startup("ledger-sync"), startup("quelvane", true)],
  set_startup_enabled() {
    throw "Startup programs can be changed on Windows only.";
  },
  open_startup_settings() {
    throw "Startup settings are on Windows only.";
  },
  run_quick_fix: ({ action }) => ({
    action,
    status: "unsupported",
    done: false,
    message: "Restarting the graphics driver is for Windows only.",
  }),
  get_quick_fix_shortcuts: () =>
    (["graphics_driver", "dns_cache", "explorer"] as const).map((action) => ({
      action,
      shortcut: null,
      active: false,
      problem: null,
    })),
  set_quick_fix_shortcut() {
    throw "Shortcuts for quick fixes are on Windows only.";
  },
  take_quick_fix_request: () => null,
  list_installed_programs: () =>
    windows
      ? [
          program("Ledger", "2026-12-20T10:00:00Z", 640),
          program("Harbour Scan Suite", "2024-01-02T10:00:00Z", 1126),
          program("Tidemark Viewer", "2024-10-11T10:00:00Z", 212),
          ...Array.from({ length: 12 }, (_, at) => program(`Paperlane Reader ${at + 1}`, null, 88)),
        ]
      : [],
  open_installed_apps() {
    throw "Installed apps is on Windows only.";
  },
  check_windows_updates: () =>
    windows
      ? {
          last_check: "2025-03-07 06:40:00",
          pending_updates: [
            { title: "2025-03 Cumulative Update", kb_id: "KB5053598", severity: "Important" },
            { title: "Security platform update", kb_id: "KB5049685", severity: "Moderate" },
          ],
          status: "2 updates available",
        }
      : { last_check: "Unknown", pending_updates: [], status: "Could not check updates" },
  check_driver_updates: () =>
    windows
      ? {
          status: "ok",
          updates: [
            {
              title: "Harbour Wireless 22.110.0.3",
              category: "Network",
              model: "",
              manufacturer: "",
              date: "2025-01-14",
            },
          ],
        }
      : { status: "error", updates: [] },
  open_driver_updates() {
    throw "Windows Update is on Windows only.";
  },
  check_drivers: () =>
    windows
      ? [
          driver("Harbour Wireless Adapter", "Network", "Error"),
          driver("Ethernet Controller", "Network"),
          driver("Display Adapter", "Display"),
          driver("Card Reader", ""),
        ]
      : [],
  scan_registry: () =>
    windows
      ? [
          { key_path: "UNINSTALL", name: "Old Tape Backup", issue: "Its uninstaller is no longer there" },
          { key_path: "SHARED_DLL", name: "tapelib.dll", issue: "The file is no longer there" },
        ]
      : [],
  get_backup_status: () => ({
    files_backed_up: 214,
    versions: 612,
    total_size_bytes: 1.2 * GB,
    latest_backup_at: "2025-03-07T14:14:00",
    complete: true,
    restore_points_status: windows ? "listed" : "failed",
    restore_points: windows
      ? Array.from({ length: 7 }, (_, at) => ({
          description: "Windows Update",
          creation_time: `2025-03-0${7 - at} 09:02:00`,
          sequence_number: at,
        }))
      : [],
  }),
  open_system_protection() {
    throw "System Protection is on Windows only.";
  },
};
