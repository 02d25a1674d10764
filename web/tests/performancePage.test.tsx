import { act, fireEvent, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform } from "../src/core/platform";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import PerformancePage from "../src/pages/performance/PerformancePage";
import { shortcutOf } from "../src/pages/performance/Shortcut";
import { daysSince, showSpan, tellBrowser, tellJunk } from "../src/pages/performance/sentences";
import { checks, driverUpdates, installedPrograms } from "../src/stores/performance";
import { quickFixRequest } from "../src/stores/quickFixes";
import { answers as pretended } from "../tools/preview/answers/performance";
import { answers as cleanup } from "../tools/preview/answers/cleanup";
import { fakeCore, later, settle } from "./fakeCore";

const stores = [...Object.values(checks), driverUpdates, installedPrograms, quickFixRequest] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => {
  stores.forEach((store, at) => store.set(fresh[at] as never));
  vi.useFakeTimers({ shouldAdvanceTime: true });
});
afterEach(() => void vi.useRealTimers());

async function open(answers: Record<string, unknown> = {}) {
  const core = fakeCore({ ...cleanup, ...pretended, ...answers });
  const page = render(
    <>
      <PerformancePage />
      <ConfirmationDialog />
    </>,
  );
  await pass(300);
  return { ...core, ...page };
}
const pass = (ms: number) =>
  act(async () => {
    await vi.advanceTimersByTimeAsync(ms);
    await settle();
  });
const user = userEvent.setup({ advanceTimers: vi.advanceTimersByTime });
const section = (name: string) =>
  within(screen.getByRole("heading", { name: new RegExp(`^${name}`) }).closest("section")!);

test("checks run in waves, and none begins once the page was left", async () => {
  const junk = later();
  const { callsOf, unmount } = await open({ scan_junk: () => junk.promise });
  expect(callsOf("get_memory_info")).toHaveLength(1);
  expect(callsOf("diagnose_slowness").length).toBeGreaterThan(0);
  expect(callsOf("scan_browsers")).toHaveLength(0);
  unmount();
  junk.resolve(cleanup.scan_junk());
  await pass(300);
  expect(callsOf("scan_browsers")).toHaveLength(0);
});

test("a check that failed is named, says why in its section, and can be made again", async () => {
  const { answers } = await open({ get_startup_list: () => Promise.reject("No home.") });
  expect(screen.getByText(/their sections are incomplete: startup\. Use/)).toBeTruthy();
  expect(section("Startup Programs").getByText("No home.")).toBeTruthy();
  answers.get_startup_list = [];
  await user.click(screen.getByLabelText("Refresh Startup Programs"));
  await pass(0);
  expect(section("Startup Programs").getByText("No startup items detected")).toBeTruthy();
  expect(screen.queryByText(/incomplete/)).toBeNull();
});

test("a process keeps its place while it is being ended, and the answer is shown", async () => {
  const { answers, callsOf } = await open();
  await user.click(section("Why Is My System Slow").getByText("Top CPU Consumers"));
  await pass(0);
  await user.click(screen.getByLabelText("End film-render"));
  answers.diagnose_slowness = { ...pretended.diagnose_slowness(), top_cpu_processes: [], issues: ["Other"] };
  await pass(2100);
  expect(screen.getByText("Other")).toBeTruthy();
  await user.click(screen.getByText("End now"));
  await pass(0);
  expect(callsOf("end_process")[0]!.args).toMatchObject({ pid: 4121, name: "film-render" });
  expect(screen.getByText(/did not let Quelvane end film-render/)).toBeTruthy();
});

test("processes keep their places under the keyboard, which stays with them after an answer", async () => {
  const { answers, callsOf } = await open();
  await user.click(section("Why Is My System Slow").getByText("Top CPU Consumers"));
  await pass(0);
  await user.tab();
  expect(document.activeElement).toBe(screen.getByLabelText("End film-render"));
  answers.diagnose_slowness = { ...pretended.diagnose_slowness(), top_cpu_processes: [], issues: ["Other"] };
  await pass(2100);
  expect(screen.getByText("Other")).toBeTruthy();
  await user.keyboard("{Enter}");
  expect(document.activeElement).toBe(screen.getByText("Cancel"));
  await user.keyboard("{Enter}");
  await user.tab();
  expect(document.activeElement).toBe(screen.getByLabelText("End film-render"));
  expect(callsOf("end_process")).toHaveLength(0);
});

test("what can't be changed here says so where people tried", async () => {
  await open({ open_folder: () => Promise.reject("Opening a folder is for Windows.") });
  await user.click(screen.getByLabelText("backup-agent starts with this computer"));
  await pass(0);
  expect(
    section("Startup Programs").getByText("Startup programs can be changed on Windows only."),
  ).toBeTruthy();
  await user.click(screen.getByLabelText("More for backup-agent"));
  await user.click(screen.getByText("Open folder"));
  await pass(0);
  expect(section("Startup Programs").getByText("Opening a folder is for Windows.")).toBeTruthy();
  await user.click(section("Quick Fixes").getByText("Flush"));
  await pass(0);
  expect(section("Quick Fixes").getByText(/is for Windows only/)).toBeTruthy();
  await user.click(section("Quick Fixes").getAllByText("Set shortcut")[0]!);
  await user.keyboard("{Control>}{Alt>}g{/Alt}{/Control}");
  await pass(0);
  expect(section("Quick Fixes").getByText("Shortcuts for quick fixes are on Windows only.")).toBeTruthy();
  await user.click(section("Installed Programs").getByText("Open Installed apps"));
  await pass(0);
  expect(section("Installed Programs").getByText("Installed apps is on Windows only.")).toBeTruthy();
});

test("elsewhere, what is for Windows stands folded at the end, and what can't be done isn't offered", async () => {
  platform.set({ os: "macos" });
  await open({ list_installed_programs: [] });
  const names = () =>
    screen.getAllByRole("heading", { level: 2 }).map((each) => each.firstChild!.textContent);
  const here = [
    "Why Is My System Slow?",
    "Junk File Cleaner",
    "Startup Programs",
    "Disk Analyzer",
    "Large files",
    "Duplicate Files",
    "Browser Cleanup",
    "System Backup Status",
  ];
  expect(names()).toEqual(here);
  const startup = section("Startup Programs");
  expect(startup.getByText("backup-agent")).toBeTruthy();
  expect(startup.queryByRole("switch")).toBeNull();
  expect(startup.queryByText("Change in Windows")).toBeNull();
  expect(screen.queryByLabelText(/^More for/)).toBeNull();
  await user.click(section("Why Is My System Slow").getByText("Top CPU Consumers"));
  await pass(0);
  expect(screen.getByText("film-render")).toBeTruthy();
  expect(screen.queryByText("End")).toBeNull();
  expect(screen.queryByText("Windows System Restore")).toBeNull();

  await user.click(screen.getByText(/are for Windows$/));
  await pass(0);
  const forWindows = [
    "Quick Fixes",
    "Installed Programs",
    "Windows Update",
    "Driver Status",
    "Registry Orphans",
  ];
  expect(names()).toEqual([...here, ...forWindows]);
  expect(section("Installed Programs").getByText(/did not list the installed programs/)).toBeTruthy();
});

test("a quick fix that was asked for outside is carried out once, after its question, and soon", async () => {
  quickFixRequest.set({ fix: "explorer", at: Date.now() - 31_000 });
  const { callsOf } = await open();
  expect(screen.queryByRole("alertdialog")).toBeNull();
  act(() => quickFixRequest.set({ fix: "explorer", at: Date.now() }));
  await user.click(within(screen.getByRole("alertdialog")).getByText("Restart Windows Explorer"));
  await pass(0);
  expect(callsOf("run_quick_fix")).toEqual([{ command: "run_quick_fix", args: { action: "explorer" } }]);
});

test("a clean tells how far it is and what it came to, and is asked for first", async () => {
  const cleaned = later();
  const { callsOf, emit } = await open({ clean_junk: () => cleaned.promise });
  const start = section("Junk File Cleaner").getByText("Clean 1.8 GB");
  await user.click(start);
  await user.click(screen.getByText("Keep them"));
  expect(callsOf("clean_junk")).toHaveLength(0);

  await user.click(start);
  await user.click(screen.getByText("Delete them"));
  await pass(0);
  expect((callsOf("clean_junk")[0]!.args as { filePaths: string[] }).filePaths).toHaveLength(812);
  const half = { files_cleaned: 400, bytes_freed: 0.9 * 1024 ** 3, files_left: 0, bytes_left: 0 };
  act(() => emit("junk://progress", half));
  const dialog = within(screen.getByRole("dialog"));
  expect(dialog.getByRole("progressbar").getAttribute("aria-valuenow")).toBe("50");
  expect(dialog.getByText("400 files deleted · 921.6 MB freed")).toBeTruthy();
  cleaned.resolve({ ...half, files_left: 1, bytes_left: 5 });
  await pass(0);
  expect(dialog.getByText("Cleaned 400 files, freed 921.6 MB")).toBeTruthy();
  await user.click(dialog.getByText("Done"));
  expect(section("Junk File Cleaner").getByText(/^1 file \(5 B\) could not be removed/)).toBeTruthy();
});

test("a browser's cache is measured after it was emptied, whatever was measured meanwhile", async () => {
  const browser = { browser: "Harbour", cache_size_bytes: 1024 ** 2, cache_paths: [], found: true };
  const cleaned = {
    browser: "Harbour",
    cleaned_bytes: 1024 ** 2,
    files_removed: 1,
    files_left: 0,
    bytes_left: 0,
  };
  const { answers } = await open({ scan_browsers: [browser], clean_browser: cleaned });
  const before = later();
  answers.scan_browsers = () => before.promise;
  await user.click(screen.getByLabelText("Refresh Browser Cleanup"));
  await user.click(screen.getByLabelText("Clean Harbour"));
  answers.scan_browsers = [{ ...browser, cache_size_bytes: 0 }];
  before.resolve([browser]);
  await pass(0);
  expect(section("Browser Cleanup").getByText("Cache: 0 B")).toBeTruthy();
});

test("a diagnosis that reads the same draws nothing anew", async () => {
  const { answers } = await open();
  const shown = checks.diagnostics.get().value;
  answers.diagnose_slowness = { ...pretended.diagnose_slowness(), cpu_usage_percent: 12.3 };
  await pass(2100);
  expect(checks.diagnostics.get().value).toBe(shown);
  answers.diagnose_slowness = { ...pretended.diagnose_slowness(), cpu_usage_percent: 13 };
  await pass(2100);
  expect(checks.diagnostics.get().value?.cpu_usage_percent).toBe(13);
});

test("outcomes and spans are told in few words", () => {
  const junk = { files_cleaned: 0, bytes_freed: 0, files_left: 0, bytes_left: 0 };
  expect(tellJunk(junk).headline).toBe("Nothing to clean");
  expect(tellJunk({ ...junk, files_left: 2 })).toMatchObject({
    ok: false,
    headline: "Nothing could be removed",
  });
  const browser = {
    browser: "B",
    cleaned_bytes: 1024,
    files_removed: 1,
    files_left: 1,
    bytes_left: 1_048_575,
  };
  expect(tellBrowser(browser)).toEqual({ ok: true, headline: "B: freed 1.0 KB." });
  expect(tellBrowser({ ...browser, bytes_left: 1_048_576 }).detail).toMatch(/^1 file in use\./);
  expect(tellBrowser({ ...browser, files_removed: 0, bytes_left: 1_048_576 }).ok).toBe(false);
  expect([59, 60, 120, 365, 729, 730].map(showSpan)).toEqual([
    "8 weeks",
    "2 months",
    "4 months",
    "1 year",
    "1 year",
    "2 years",
  ]);
  expect(daysSince("2025-01-01T00:00:00Z", Date.parse("2025-03-31T23:00:00Z"))).toBe(89);
  expect(daysSince("never")).toBeNull();
});

test.each([
  [{ code: "KeyG", ctrlKey: true, altKey: true }, false, "Ctrl+Alt+G"],
  [{ code: "F12", shiftKey: true }, true, "Shift+Win+F12"],
  [{ code: "F13", ctrlKey: true }, false, null],
  [{ code: "ArrowUp", ctrlKey: true }, false, null],
])("the keys %j, with the Win key: %s, are the shortcut %s", (keys, isWinHeld, shortcut) => {
  const none = { ctrlKey: false, altKey: false, shiftKey: false };
  expect(shortcutOf({ ...none, ...keys }, isWinHeld)).toBe(shortcut);
});

test("the Win key is a part of a shortcut, not its end", async () => {
  const { callsOf } = await open();
  await user.click(section("Quick Fixes").getAllByText("Set shortcut")[0]!);
  const button = screen.getByText(/^Press the keys/);
  fireEvent.keyDown(button, { key: "Super", code: "OSLeft" });
  fireEvent.keyDown(button, { key: "Control", code: "ControlLeft", ctrlKey: true });
  fireEvent.keyDown(button, { key: "q", code: "KeyQ", ctrlKey: true });
  await pass(0);
  expect(callsOf("set_quick_fix_shortcut")[0]!.args).toEqual({
    action: "graphics_driver",
    shortcut: "Ctrl+Win+Q",
  });
});
