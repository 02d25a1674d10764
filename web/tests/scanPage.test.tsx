import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cloudService } from "../src/core/cloudService";
import ScanPage from "../src/pages/scan/ScanPage";
import { tellResult, type StandingResult } from "../src/pages/scan/sentences";
import { confirmation } from "../src/stores/confirmation";
import { foundFiles } from "../src/stores/foundFiles";
import { protection } from "../src/stores/protection";
import { scan } from "../src/stores/scan";
import type { StandingFinding } from "../src/stores/scanFindings";
import { scanHistory } from "../src/stores/scanHistory";
import { scanSchedule } from "../src/stores/scanSchedule";
import { fakeCore, PROTECTED, settle } from "./fakeCore";
import { progress, threat } from "./scans";

const stores = [cloudService, scan, scanHistory, scanSchedule, protection, foundFiles] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  stores.forEach((store, at) => store.set(fresh[at] as never));
});
afterEach(() => scan.stopWaiting());

async function open(answers: Record<string, unknown>) {
  const core = fakeCore({
    get_protection_status: PROTECTED,
    get_scan_progress: progress({ status: "idle" }),
    get_scan_history: [],
    ...answers,
  });
  await act(async () => {
    render(<ScanPage />);
    await settle();
  });
  return core;
}
const tick = () => act(() => vi.advanceTimersByTimeAsync(250));
const click = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));
const heading = () => screen.getByRole("heading", { level: 1 }).textContent;

test("people start a scan, watch it, pause it, and see what came of it", async () => {
  const { answers } = await open({ start_scan: "quick_scan_started", pause_scan: null, resume_scan: null });
  await click(/Quick Scan/);
  // The pressed button is gone: the keyboard goes on at the new view's heading.
  expect(document.activeElement!.textContent).toBe("Quick Scan");

  answers.get_scan_progress = progress();
  await tick();
  expect(screen.getByRole("progressbar").getAttribute("aria-valuenow")).toBe("10");
  expect(screen.getByText("1,200")).toBeTruthy();
  answers.get_scan_progress = progress({ status: "paused" });
  await click("Pause");
  expect(heading()).toBe("Quick Scan, paused");
  await click("Resume");

  answers.get_scan_progress = progress({ status: "completed", duration: 134, not_checked: 12 });
  await tick();
  expect(heading()).toBe("No threats in the files it could read");
  expect(screen.getByRole("status").textContent).toBe(heading());
  expect(screen.getByText(/^The Quick Scan checked 1,200 files in 2m 14s\. 12 could/)).toBeTruthy();
  await click("New scan");
  expect(heading()).toBe("Scan");
});

test("while only the threat database is missing, the page says how many files are left, and Stop is all it offers", async () => {
  await open({ get_scan_progress: progress({ progress: 99, cloud_left: 12250 }) });
  expect(screen.getByText(/answer about 12,250 files/)).toBeTruthy();
  expect(screen.queryByRole("button", { name: "Pause" })).toBe(null);
  expect(screen.getByRole("button", { name: "Stop" })).toBeTruthy();
});

test("each finding has the decisions that are possible, and says why one failed", async () => {
  const malware = { verdict: "malicious", name: "Malware.Known.Signature" };
  const threats = [threat("note", { severity: "medium" }), threat("known", malware), threat("held", malware)];
  const findings = { threats, quarantined_ids: ["held"], reviewable_ids: ["note", "known"] };
  const { answers } = await open({ get_scan_progress: progress(findings) });
  answers.get_scan_progress = progress({ ...findings, status: "completed" });
  answers.get_protection_status = { ...PROTECTED, unresolved_threats: 2 };
  await tick();

  const record = (name: string) => screen.getByText(`${name}.sh`).closest<HTMLElement>("[role=listitem]")!;
  const buttons = (name: string) =>
    within(record(name))
      .queryAllByRole("button", { name: /^(?!Copy the location)/ })
      .map((button) => button.textContent || button.ariaLabel);
  expect(heading()).toBe("2 files wait for your decision");
  expect(buttons("note")).toEqual(["Quarantine", "Not a threat", "More for note.sh"]);
  expect(buttons("known")).toEqual(["Quarantine", "More for known.sh"]);
  expect(buttons("held")).toEqual([]);
  expect(within(record("held")).getByText("Quarantined")).toBeTruthy();

  await userEvent.click(within(record("note")).getByText("Quarantine"));
  expect(within(record("note")).getByRole("alert").textContent).toBe(
    "quarantine_reported_threat is not there",
  );
  expect(within(record("note")).getByText("YARA.Suspicious in")).toBeTruthy();
  answers.quarantine_reported_threat = {};
  answers.get_protection_status = { ...PROTECTED, unresolved_threats: 1 };
  const order = () => screen.getAllByRole("listitem").map((item) => item.querySelector(".name")!.textContent);
  const before = order();
  await userEvent.click(within(record("note")).getByText("Quarantine"));
  expect(document.activeElement!.textContent).toBe("Quarantined. It can be restored from Quarantine.");
  expect(order()).toEqual(before);
  expect(heading()).toBe("1 file waits for your decision");
});

test("the menu of a finding works by keyboard", async () => {
  await open({
    get_scan_progress: progress({ threats: [threat("a")] }),
    exclude_reported_threat_folder: { exclusion: {}, cleared: ["a"] },
  });
  const more = screen.getByRole("button", { name: "More for a.sh" });
  more.focus();
  await userEvent.keyboard("{Enter}{End}");
  expect(document.activeElement!.textContent).toBe("Show details");
  await userEvent.keyboard("{Escape}");
  expect([screen.queryByRole("menu"), document.activeElement]).toEqual([null, more]);
  await userEvent.keyboard("{Enter}{ArrowDown}{ArrowUp}{Enter}");
  expect(confirmation.get().question!.title).toBe("Exclude Downloads?");
  await act(async () => confirmation.answer(true));
  expect(await screen.findByText(/^Its folder is excluded from scans\./)).toBeTruthy();
  expect(screen.getByRole("link", { name: "See Exclusions" }).getAttribute("href")).toBe("/settings#exclusions");
});

test("the page tells the last scan of each kind, and when a full scan is due", async () => {
  const ago = (days: number) => new Date(Date.now() - days * 24 * 3600e3).toISOString();
  const past = (scan_type: string, days: number, more = {}) => ({
    scan_type,
    started_at: ago(days),
    completed_at: ago(days),
    files_scanned: 5,
    duration: 9,
    threats_found: 0,
    not_checked: 0,
    status: "completed",
    ...more,
  });
  await open({
    get_scan_history: [
      past("quick", 1, { status: "stopped" }),
      past("quick", 2),
      past("full", 31, { threats_found: 2 }),
    ],
  });
  expect(screen.getByText("The last scan, 2 days ago, found no threats. A Full Scan is due.")).toBeTruthy();
  expect(screen.getByText("2 days ago, 5 files in 9s")).toBeTruthy();
  expect(screen.getByText("31 days ago, 5 files in 9s")).toBeTruthy();
  expect(screen.getByText("Never completed")).toBeTruthy();
});

test("a scan that checked nothing finds nothing out, also when it is an old one", async () => {
  const scan = { scan_type: "quick", duration: 0, files_scanned: 0, threats_found: 0, not_checked: 0 };
  const at = new Date().toISOString();
  const { answers } = await open({
    get_scan_history: [{ ...scan, started_at: at, completed_at: at, status: "completed" }],
    get_scan_progress: progress(),
  });
  answers.get_scan_progress = progress({ status: "completed", files_scanned: 0 });
  await tick();
  expect(heading()).toBe("Nothing was checked");
  expect(screen.getByText(/^The folders are empty, excluded or can't be read/)).toBeTruthy();
  expect(screen.queryByText("No threats")).toBe(null);
  await click("New scan");
  expect(screen.getByText(/^The last scan, just now, checked nothing\./)).toBeTruthy();
  expect(screen.getByText("Nothing was checked", { selector: ".row span" })).toBeTruthy();
});

test("without a cloud service, a clean result says how little was looked for", async () => {
  cloudService.set({ exists: false });
  const { answers } = await open({ get_scan_progress: progress() });
  answers.get_scan_progress = progress({ status: "completed", cloud_unchecked: 40 });
  await tick();
  expect(heading()).toBe("No threats found");
  expect(screen.getByText(/This build has no list of known threats/)).toBeTruthy();
  expect(screen.queryByText("Checked here only")).toBe(null);
});

test("what waits is told as everywhere in the window, whatever the last scan had found", async () => {
  const waiting = (unresolved_threats: number) => ({ ...PROTECTED, unresolved_threats });
  const { answers } = await open({ get_scan_progress: progress(), get_findings: [] });
  answers.get_scan_progress = progress({ status: "completed", threats: [threat("a"), threat("b")] });
  await tick();
  expect(heading()).toBe("2 files wait for your decision"); // of which the status knows nothing yet
  answers.get_protection_status = waiting(3);
  await act(() => protection.fetch());
  expect(heading()).toBe("3 files wait for your decision");
  expect(document.querySelector(".primary")!.textContent).toBe("Show them");

  answers.get_protection_status = waiting(2);
  await act(() => protection.fetch());
  expect(document.querySelector(".primary")!.textContent).toBe("Quarantine 2 files");

  // Somebody deleted them.
  answers.get_protection_status = waiting(0);
  answers.get_findings = ["a", "b"].map((id) => ({ ...threat(id), state: "gone", action: "reported" }));
  await act(() => Promise.all([protection.fetch(), foundFiles.fetch()]));
  expect(heading()).toBe("Nothing waits for your decision");
  expect(screen.queryByText("Quarantine")).toBe(null);

  answers.get_protection_status = waiting(1);
  await act(() => protection.fetch());
  await click("New scan");
  expect(heading()).toBe("1 file waits for your decision");
  expect(document.querySelector(".primary")!.textContent).toBe("Show it");
});

test("a second check that can't start says why, also while files wait", async () => {
  await open({ get_protection_status: { ...PROTECTED, unresolved_threats: 1 } });
  await act(() => Promise.all([protection.fetch(), scan.start("recheck")]));
  expect(heading()).toBe("1 file waits for your decision");
  expect(screen.getByText("recheck_findings is not there")).toBeTruthy();
});

test("a file that came back from quarantine is no longer said to be there", async () => {
  const found = { threats: [threat("a"), threat("b")], quarantined_ids: ["a", "b"] };
  const { answers } = await open({ get_scan_progress: progress(found), get_findings: [] });
  answers.get_scan_progress = progress({ ...found, status: "completed" });
  await tick();
  expect(heading()).toBe("2 threats were moved to quarantine");
  expect(screen.getAllByText("Quarantined")).toHaveLength(2);

  answers.get_findings = [{ ...threat("a"), state: "restored", action: "restored" }];
  await act(() => foundFiles.fetch());
  expect(screen.getByText("Restored")).toBeTruthy();
  expect(heading()).toBe("Nothing waits for your decision");
});

test("a file that comes back after it was quarantined waits anew", async () => {
  const found = threat("a");
  const { answers } = await open({
    get_scan_progress: progress({ threats: [found] }),
    get_findings: [{ ...found, state: "needs_action", action: "reported" }],
    quarantine_reported_threat: null,
    get_quarantine_items: [{ id: "a" }],
  });
  answers.get_findings = [{ ...found, state: "quarantined", action: "quarantined" }];
  await click("Quarantine a.sh");
  expect(screen.getByText(/^Quarantined\. It can be restored/)).toBeTruthy();

  const again = { ...found, id: "again", detected_at: "2025-03-07T08:01:00Z" };
  answers.get_findings = [{ ...again, state: "needs_action", action: "reported" }];
  await act(() => foundFiles.fetch());
  expect(screen.getByRole("button", { name: "Quarantine a.sh" })).toBeTruthy();
});

test("what became of a file is not told of another whose name is shown alike", async () => {
  const threats = ["a", "b"].map((id) => threat(id, { path: "/tmp/M\uFFFDller.bat" }));
  const { answers } = await open({ get_scan_progress: progress({ threats }) });
  answers.get_findings = [
    { ...threats[0], state: "quarantined", action: "quarantined" },
    { ...threats[1], state: "needs_action", action: "reported" },
  ];
  answers.get_scan_progress = progress({ status: "completed", threats });
  await tick();
  const records = screen
    .getAllByText("M\uFFFDller.bat")
    .map((name) => name.closest<HTMLElement>("[role=listitem]")!);
  const mayDecide = (record: HTMLElement) =>
    within(record).queryByRole("button", { name: /^Quarantine/ }) !== null;
  expect(records.map(mayDecide)).toEqual([true, false]); // what is in quarantine stands last
});

const finding = (state: StandingFinding["state"]) => ({ state }) as StandingFinding;
const stopped = "The Quick Scan had checked 38 files in 6s when it was stopped.";
const others = "Another scan or Real-Time Protection found";

test.each<[string, number, Partial<StandingResult>, string]>([
  ["cancelled", 0, {}, stopped],
  ["cancelled", 1, {}, `${stopped} ${others} the file that waits.`],
  ["completed", 1, { findings: [finding("needs_action")] }, "and found 1 threat."],
  [
    "completed",
    2,
    { findings: [finding("needs_action"), finding("quarantined")] },
    `${others} the other file that waits.`,
  ],
  [
    "completed",
    2,
    { scanType: "recheck", cloudUnchecked: 2 },
    "Nothing was found in the files that wait, but the threat database did not answer.",
  ],
])("a %s scan beside %i files that wait tells why they do", (status, waiting, more, said) => {
  const result = { scanType: "quick", completedAt: new Date().toISOString(), filesScanned: 38, duration: 6 };
  const counts = { findings: [], cloudUnchecked: 0, notChecked: 0 };
  const { text } = tellResult({ ...result, ...counts, ...more } as StandingResult, status === "cancelled", waiting);
  expect(text.slice(-said.length)).toBe(said);
});
