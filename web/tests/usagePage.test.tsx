import { act, fireEvent, render, screen, within } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { platform } from "../src/core/platform";
import type { AppUsage, BatteryView, Times, UsageReport, UsageStatus } from "../src/core/features/usage";
import { showMinutes } from "../src/formats/duration";
import { showShare } from "../src/formats/numbers";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import SettingsPage from "../src/pages/settings/SettingsPage";
import { whyNotCounted } from "../src/pages/usage/sentences";
import UsagePage from "../src/pages/usage/UsagePage";
import { fakeCore, later } from "./fakeCore";

const HOUR = 3_600_000;
const MB = 1024 ** 2;
const times = (some: Partial<Times> = {}): Times => ({
  in_use_ms: 0,
  idle_ms: 0,
  screen_off_ms: 0,
  locked_ms: 0,
  away_ms: 0,
  asleep_ms: 0,
  not_running_ms: 0,
  ...some,
});
const status: UsageStatus = { supported: true, counting: true, since: "2025-01-12T09:14:00", has_data: true };
const app = (name: string, some: Partial<AppUsage> = {}): AppUsage => ({
  id: name,
  name,
  kind: "program",
  service: null,
  windows_part: false,
  front_ms: 0,
  in_use_ms: 0,
  cpu_ms: 0,
  cpu_bg_ms: 0,
  memory_avg: null,
  memory_peak: null,
  read_bytes: 0,
  written_bytes: 0,
  net_down: 0,
  net_up: 0,
  has_folder: false,
  running: null,
  to_check: null,
  ...some,
});
const report = (some: Partial<UsageReport> = {}): UsageReport => ({
  supported: true,
  counting: true,
  since: status.since,
  range: "today",
  by: "hour",
  bars: [
    { start: "2025-03-07T08:00:00", counted: true, times: times({ in_use_ms: HOUR / 2, idle_ms: HOUR }) },
  ],
  totals: times({ in_use_ms: HOUR / 2, locked_ms: 2 * HOUR, asleep_ms: 59_000 }),
  first_use: null,
  last_use: null,
  apps: [],
  internet_from: null,
  ...some,
});
const battery = (some: Partial<BatteryView> = {}): BatteryView => ({
  said: false,
  why: null,
  read_at: null,
  from: null,
  on_battery: false,
  apps: [],
  screen_share: null,
  ...some,
});

const text = () => document.body.textContent;
const names = () => screen.getAllByRole("rowheader").map((each) => each.firstChild!.textContent);
const press = (name: string) => act(async () => void fireEvent.click(screen.getAllByText(name)[0]!));
const open = () =>
  act(
    async () =>
      void render(
        <>
          <UsagePage />
          <ConfirmationDialog />
        </>,
      ),
  );

afterEach(() => platform.set({ os: "windows" }));

test("durations, shares and reasons", () => {
  expect([0, 59_999, 60_000, 3_900_000].map(showMinutes)).toEqual(["0m", "under 1m", "1m", "1h 05m"]);
  expect([0, 0.004, 0.371, 0.995].map(showShare)).toEqual(["0%", "under 1%", "37%", "100%"]);
  expect(whyNotCounted(times({ asleep_ms: 59_000, locked_ms: 2 * HOUR }))).toBe("locked");
  expect(whyNotCounted(times({ asleep_ms: HOUR, not_running_ms: HOUR, away_ms: 2 * HOUR }))).toBe(
    "someone else signed in, or disconnected, Quelvane was not running, asleep",
  );
});

test("where nothing can be counted one sentence says so, and nothing is asked", async () => {
  const core = fakeCore({ usage_status: { ...status, supported: false } });
  await open();
  expect(text()).toBe("UsageUsage counts on Windows, for now.");
  expect(core.calls.map(({ command }) => command)).toEqual(["usage_status"]);
});

test("counting starts on request, or says why not", async () => {
  const off = { ...status, counting: false, has_data: false };
  const core = fakeCore({ usage_status: off, usage_report: report(), usage_battery: battery() });
  await open();
  expect(text()).toContain("Nothing is counted until you start");
  await press("Start counting");
  expect(screen.getByRole("alert").textContent).toBe("usage_start is not there");
  core.answers.usage_start = status;
  await press("Start counting");
  expect(text()).toContain("Counting since 12-Jan-2025, 9:14 am.");
  expect(text()).toContain("Nothing counted in this period yet.");
  expect(text()).toContain("This computer did not say.");
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a late answer never stands under another period", async () => {
  const week = later<UsageReport>();
  const todays = later<BatteryView>();
  const core = fakeCore({
    usage_status: status,
    usage_report: report(),
    usage_battery: () => todays.promise,
  });
  await open();
  core.answers.usage_report = () => week.promise;
  core.answers.usage_battery = battery({ why: "the week's" });
  await press("7 days");
  await act(async () => todays.resolve(battery({ why: "today's" })));
  expect(text()).toContain("Asking this computer…");
  core.answers.usage_report = report({ apps: [app("Month's")] });
  await press("30 days");
  await act(async () => week.resolve(report({ apps: [app("Week's")] })));
  expect(names()).toEqual(["Month's"]);
  core.answers.usage_report = () => {
    throw "Database error: locked";
  };
  await press("Refresh");
  expect(screen.getByRole("alert").textContent).toBe("Database error: locked");
  expect(names()).toEqual(["Month's"]);
});

test("programs by what they used", async () => {
  const apps = [
    app("A", { memory_peak: 5 * MB, net_up: 20 * MB }),
    app("B", {
      front_ms: HOUR,
      in_use_ms: HOUR / 2,
      net_down: 5 * MB,
      to_check: { why: "counted", last_opened: null },
    }),
    app("C", { cpu_bg_ms: 60_000, cpu_ms: 60_000, kind: "service", service: "Svc", windows_part: true }),
  ];
  const shares = [
    { id: "C", name: "C", kind: "program", whose: "you", share: 0.2 },
    { id: "C", name: "C", kind: "program", whose: "windows", share: 0.1 },
  ] as const;
  fakeCore({
    usage_status: status,
    usage_report: report({ apps }),
    usage_battery: battery({ said: true, on_battery: true, apps: [...shares] }),
  });
  await open();
  expect(names()).toEqual(["B", "A", "C"]);
  expect(text()).toContain(
    "busy in the background, and not opened in the 30 days or more Quelvane has counted",
  );
  for (const [by, order] of [
    ["Processor", "CAB"],
    ["Memory", "ABC"],
    ["Internet", "ABC"],
    ["Battery", "CAB"],
  ] as const) {
    await press(by);
    expect(names().join("")).toBe(order);
  }
  const section = screen.getByText("In the background").closest("section")!;
  expect(
    within(section)
      .getAllByRole("listitem")
      .map((each) => each.textContent),
  ).toEqual([
    "C · Windows service: Svc1m of processor",
    "A · Program0m of processor · 20.0 MB internet · up to 5.0 MB",
  ]);
  expect(screen.getByRole("rowheader", { name: /^C/ }).parentElement!.textContent).toContain("30%");
});

test("long lists begin short, and a program is ended after a question", async () => {
  const apps = Array.from({ length: 26 }, (_, at) => app(`App ${at}`));
  apps[0]!.running = { pid: 7, name: "a.exe", started_at: 9 };
  const core = fakeCore({ usage_status: status, usage_report: report({ apps }), usage_battery: battery() });
  await open();
  expect(names()).toHaveLength(25);
  await press("Show all 26");
  expect(names()).toHaveLength(26);
  await act(async () => void fireEvent.click(screen.getByLabelText("More for App 0")));
  await press("End");
  await press("End it");
  expect(text()).toContain("Quelvane could not end App 0.");
  expect(core.callsOf("end_process")[0]!.args).toEqual({ pid: 7, name: "a.exe", startedAt: 9 });
  expect(core.callsOf("usage_report")).toHaveLength(2);
});

test("Settings stops counting and deletes what was counted, on Windows alone", async () => {
  const core = fakeCore({ usage_status: status, usage_stop: { ...status, counting: false } });
  const settings = () =>
    act(
      async () =>
        void render(
          <>
            <SettingsPage />
            <ConfirmationDialog />
          </>,
        ),
    );
  platform.set({ os: "macos" });
  await settings();
  expect(core.callsOf("usage_status")).toHaveLength(0);
  expect(screen.queryByText("Usage")).toBeNull();

  await act(async () => platform.set({ os: "windows" }));
  expect(text()).toContain("Counting since 12-Jan-2025, 9:14 am, on this computer only.");
  await press("Stop counting");
  expect(text()).toContain("Counting is off. What was counted is kept on this computer until you delete it.");
  await press("Delete what was counted");
  await press("Delete");
  expect(text()).toContain("usage_delete is not there");
  core.answers.usage_delete = { ...status, counting: false, has_data: false };
  await press("Delete what was counted");
  await press("Delete");
  expect(screen.queryByText("Usage")).toBeNull();
});
