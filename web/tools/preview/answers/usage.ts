import type {
  AppUsage,
  Bar,
  BatteryView,
  Period,
  Times,
  UsageCommands,
  UsageReport,
  UsageStatus,
} from "../../../src/core/features/usage";
import { asked, hoursAgo } from "../asked";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const MB = 1024 ** 2;
const GB = 1024 ** 3;

/** &usage=counting, off (with data), stopped (without any) or empty; on other systems than Windows nothing counts. */
const state = asked.get("usage") ?? (asked.get("os") === "windows" ? "counting" : "unavailable");
let counting = state === "counting" || state === "empty";
let hasData = state === "counting" || state === "off";

const status = (): UsageStatus => ({
  supported: state !== "unavailable",
  counting,
  since: counting ? hoursAgo(54 * 24) : null,
  has_data: hasData,
});

const NOTHING: Times = {
  in_use_ms: 0,
  idle_ms: 0,
  screen_off_ms: 0,
  locked_ms: 0,
  away_ms: 0,
  asleep_ms: 0,
  not_running_ms: 0,
};

/** Minutes in use and idle, hour by hour, and hours, day by day; null where nothing is known. */
const HOURS = [0, 0, 0, 0, 0, 0, 0, 3, 46, 57, 53, 59, 16, 50, 29];
const DAYS = [
  7.4, 8.1, 2.2, 0, 8.6, 7.9, 9.2, 8.4, 6.8, 1.4, 3.1, 8.8, 7.7, 8.2, 9.6, 7.1, 0.8, 2.6, 8.3, 8.9, 4.1,
].concat([-1, -1, 1.9, 3.3, 8, 9.1, 8.7, 7.2, 5.3]);

function bar(start: Date, used: number, unit: number, whole: number): Bar {
  if (used < 0 || !hasData) return { start: start.toISOString(), counted: false, times: NOTHING };
  const in_use_ms = used * unit;
  const idle_ms = Math.min(whole - in_use_ms, in_use_ms / 7);
  const asleep_ms = whole - in_use_ms - idle_ms;
  return { start: start.toISOString(), counted: true, times: { ...NOTHING, in_use_ms, idle_ms, asleep_ms } };
}

function bars(range: Period): Bar[] {
  const today = new Date();
  today.setHours(0, 0, 0, 0);
  if (range === "today" || range === "yesterday") {
    const day = today.getTime() - (range === "today" ? 0 : 24 * HOUR);
    const minutes = range === "today" ? HOURS : [...HOURS, 51, 44, 12, 0, 0, 38, 20, 0, 0];
    return minutes.map((used, at) => bar(new Date(day + at * HOUR), used, MINUTE, HOUR));
  }
  const days = range === "week" ? DAYS.slice(-7) : DAYS;
  return days.map((used, at) => {
    const start = new Date(today);
    start.setDate(start.getDate() - days.length + 1 + at);
    return bar(start, used, HOUR, 24 * HOUR);
  });
}

function app(
  id: string,
  name: string,
  front: number,
  cpu: number,
  background: number,
  memory: number,
): AppUsage {
  return {
    id,
    name,
    kind: "program",
    service: null,
    windows_part: false,
    front_ms: front * MINUTE,
    in_use_ms: front * MINUTE * 0.93,
    cpu_ms: cpu * MINUTE,
    cpu_bg_ms: background * MINUTE,
    memory_avg: memory * 0.6 * MB,
    memory_peak: memory * MB,
    read_bytes: cpu * 80 * MB,
    written_bytes: cpu * 4 * MB,
    net_down: 0,
    net_up: 0,
    has_folder: true,
    running: null,
    to_check: null,
  };
}

const apps: AppUsage[] = [
  {
    ...app("browser", "Northfield Browser", 4280, 1121, 192, 3174),
    net_down: 41.6 * GB,
    net_up: 2.2 * GB,
    running: { pid: 812, name: "northfield.exe", started_at: 1 },
  },
  { ...app("desk", "Chart Desk", 2885, 1328, 0, 5939), net_down: 1.1 * GB, net_up: 310.4 * MB },
  app("ledger", "Ledger", 1304, 130, 0, 612),
  { ...app("mail", "Mail", 1032, 96, 44, 390.7), kind: "store_app", net_down: 2.8 * GB, net_up: 740 * MB },
  {
    ...app("harbour", "Harbour Scan Suite", 0, 387, 387, 1126),
    net_down: 18.4 * GB,
    net_up: 96.6 * MB,
    to_check: { why: "windows", last_opened: "2024-01-02T10:00:00+00:00" },
  },
  {
    ...app("indexer", "Search Indexer", 0, 182, 182, 402.5),
    kind: "service",
    service: "WSearch",
    windows_part: true,
  },
];

function report(range: Period): UsageReport {
  const all = bars(range);
  const totals = { ...NOTHING };
  for (const { times } of all) {
    for (const key of Object.keys(totals) as (keyof Times)[]) totals[key] += times[key];
  }
  const oneDay = range === "today" || range === "yesterday";
  return {
    supported: true,
    counting,
    since: status().since,
    range,
    by: oneDay ? "hour" : "day",
    bars: all,
    totals,
    first_use: oneDay && hasData ? all[7]!.start : null,
    last_use: oneDay && hasData ? all[14]!.start : null,
    apps: hasData ? apps : [],
    internet_from: "2025-02-06",
  };
}

const share = (id: string, name: string, value: number, whose: "you" | "windows" = "you") => ({
  id,
  name,
  kind: "program" as const,
  whose,
  share: value,
});

const battery = (): BatteryView => ({
  said: true,
  why: null,
  read_at: hoursAgo(1),
  from: hoursAgo(24 * 7),
  on_battery: true,
  apps: [
    share("browser", "Northfield Browser", 0.31),
    share("desk", "Chart Desk", 0.28),
    share("harbour", "Harbour Scan Suite", 0.09),
    share("indexer", "Search Indexer", 0.004, "windows"),
  ],
  screen_share: 0.34,
});

export const answers: UsageCommands = {
  usage_status: status,
  usage_start() {
    counting = true;
    return status();
  },
  usage_stop() {
    counting = false;
    return status();
  },
  usage_delete() {
    counting = hasData = false;
    return status();
  },
  usage_report: ({ range }) => report(range),
  usage_battery: battery,
};
