import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { decideAgain } from "../src/stores/decideAgain";
import { quarantineAll } from "../src/stores/quarantineAll";
import { scan } from "../src/stores/scan";
import { asTheyStand } from "../src/stores/scanFindings";
import { fakeCore, later, PROTECTED, settle } from "./fakeCore";
import { progress, threat } from "./scans";

const fresh = scan.get();
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  scan.stopWaiting();
  scan.set(fresh);
});

const core = (answers: object = {}) =>
  fakeCore({
    get_protection_status: PROTECTED,
    get_quarantine_items: [],
    get_settings: {},
    get_gaming_mode: false,
    show_notification: null,
    start_scan: "quick_scan_started",
    cancel_scan: null,
    get_scan_progress: progress(),
    ...answers,
  });
const ticks = (count: number) => vi.advanceTimersByTimeAsync(count * 250);

test("a scan is followed to its end, and its result is kept", async () => {
  const { answers, callsOf } = core();
  await scan.start("quick");
  expect(scan.get()).toMatchObject({ status: "scanning", currentFile: "Initializing scan..." });
  await ticks(8);
  expect(scan.get()).toMatchObject({ filesScanned: 1200, elapsedSeconds: 2 });

  await scan.start("full");
  expect(callsOf("start_scan")).toHaveLength(1);

  answers.get_scan_progress = progress({
    status: "completed",
    duration: 134,
    threats: [threat("a"), threat("b")],
    quarantined_ids: ["b"],
    not_checked: 3,
  });
  await ticks(20);
  expect(callsOf("get_scan_progress")).toHaveLength(9);
  expect(callsOf("get_quarantine_items")).toHaveLength(1);
  const { lastScanResult, scanHistory, status } = scan.get();
  expect([status, scanHistory]).toEqual(["completed", [lastScanResult]]);
  expect(lastScanResult).toMatchObject({ scanType: "quick", duration: 134, notChecked: 3 });
  expect(lastScanResult!.findings.map(({ action, reviewable }) => [action, reviewable])).toEqual([
    ["pending", true],
    ["quarantined", false],
  ]);
});

test("the time of a paused scan stands still", async () => {
  const { answers } = core({ pause_scan: null, resume_scan: null });
  await scan.start("quick");
  await ticks(8);
  answers.get_scan_progress = progress({ status: "paused" });
  await scan.pause();
  await ticks(40);
  expect(scan.get().elapsedSeconds).toBe(2);
  answers.get_scan_progress = progress();
  await scan.resume();
  await ticks(8);
  expect(scan.get().elapsedSeconds).toBe(4);
});

test.each([
  [{ files_scanned: 0 }, "There were no files to scan, so nothing was checked."],
  [{}, "Scanned 1,200 files. No threats found."],
  [
    { not_checked: 1500 },
    "Scanned 1,200 files. No threats in the files it could read; 1,500 could not be looked into.",
  ],
  [
    { threats: [threat("a")], quarantined_ids: ["a"] },
    "Scanned 1,200 files. 1 threat(s) found and quarantined.",
  ],
  [
    { threats: [threat("a"), threat("b")], quarantined_ids: ["a"] },
    "Scanned 1,200 files. 2 threat(s) found, 1 quarantined — open the scan report to review the rest.",
  ],
])("the notification of %j", async (more, body) => {
  const { callsOf } = core({ get_scan_progress: progress({ status: "completed", ...more }) });
  await scan.start("quick");
  await ticks(1);
  const args = { title: "Scan Complete — Quelvane", body, page: "/scan" };
  expect(callsOf("show_notification")).toEqual([{ command: "show_notification", args }]);
});

test.each([
  ["that people turned off", { get_settings: { notify_scans: "false" } }],
  ["while they play", { get_gaming_mode: true }],
  ["of a stopped scan", { get_scan_progress: progress({ status: "cancelled" }) }],
])("no notification %s", async (_name, answers) => {
  const { callsOf } = core({ get_scan_progress: progress({ status: "completed" }), ...answers });
  await scan.start("quick");
  await ticks(1);
  expect(callsOf("show_notification")).toEqual([]);
});

test("a core that stops answering is told once, asked less often, and its return is told", async () => {
  const { answers, callsOf } = core({ report_problems: null });
  const asked = () => callsOf("get_scan_progress").length;
  await scan.start("quick");
  delete answers.get_scan_progress;
  await ticks(15);
  expect(scan.get().serviceSilent).toBe(false);
  await ticks(1);
  expect([scan.get().serviceSilent, asked()]).toEqual([true, 16]);
  await ticks(16);
  expect(asked()).toBe(18);

  answers.get_scan_progress = progress();
  await ticks(8);
  expect([scan.get().serviceSilent, asked()]).toEqual([false, 19]);
  await ticks(8);
  expect(asked()).toBe(27);
  const problems = callsOf("report_problems").flatMap(
    ({ args }) => (args as { problems: object[] }).problems,
  );
  expect(problems).toMatchObject([
    { kind: "scan_not_answering", detail: "get_scan_progress is not there", context: { scan_type: "quick" } },
    { kind: "scan_answer_back", level: "warning", context: { scan_type: "quick", silent_seconds: 6 } },
  ]);
});

test("only one question is out at a time, and none counts after people stop waiting", async () => {
  const answer = later<object>();
  const { callsOf } = core({ get_scan_progress: () => answer.promise });
  await scan.start("quick");
  await ticks(10);
  expect(callsOf("get_scan_progress")).toHaveLength(1);
  scan.stopWaiting();
  answer.resolve(progress());
  await ticks(10);
  expect(scan.get()).toMatchObject({ status: "idle", filesScanned: 0 });
  expect(scan.get().error).toMatch(/^This page stopped waiting for the scan\./);
});

test("a scan that only waits for the threat database completes for the next one, and its result is kept", async () => {
  const { answers, callsOf } = core({ get_scan_progress: progress({ cloud_left: 5 }) });
  await scan.start("quick");
  await ticks(1);
  void scan.start("full");
  await settle();
  expect([callsOf("cancel_scan").length, callsOf("start_scan").length]).toEqual([1, 1]);
  answers.get_scan_progress = progress({ status: "completed" });
  await ticks(1);
  expect(callsOf("start_scan")).toHaveLength(2);
  expect(scan.get()).toMatchObject({ status: "scanning", scanType: "full" });
  expect(scan.get().scanHistory).toMatchObject([{ scanType: "quick" }]);
});

test("a scan whose place the waiting one keeps says why, and can be started again", async () => {
  const { answers, callsOf } = core({ get_scan_progress: progress({ cloud_left: 5 }) });
  await scan.start("quick");
  await ticks(1);
  delete answers.cancel_scan;
  await scan.start("full");
  expect(scan.get()).toMatchObject({ scanType: "quick", starting: false, error: "cancel_scan is not there" });
  expect(callsOf("start_scan")).toHaveLength(1);
  answers.get_scan_progress = progress({ status: "completed" });
  await ticks(1);
});

test("another scan that took the place of the waiting one is not taken for it", async () => {
  const { answers } = core({ get_scan_progress: progress({ cloud_left: 5 }), get_findings: [] });
  await scan.start("quick");
  await ticks(1);
  answers.get_scan_progress = progress({ scan_type: "full" });
  await ticks(1);
  expect(scan.get()).toMatchObject({ status: "scanning", scanType: "full", startTime: null });
  answers.get_scan_progress = progress({ scan_type: "recheck", status: "completed", threats: [threat("a")] });
  await ticks(1);
  expect(scan.get()).toMatchObject({ status: "idle", threatsFound: [], lastScanResult: null });
});

test("a stop reaches the core after the start that it is about", async () => {
  const started = later<string>();
  const { callsOf } = core({ start_scan: () => started.promise });
  void scan.start("quick");
  void scan.cancel();
  await settle();
  expect(callsOf("cancel_scan")).toHaveLength(0);
  started.resolve("quick_scan_started");
  await settle();
  expect(callsOf("cancel_scan")).toHaveLength(1);
});

test("a scan that cannot start says why; one that is in its way is shown instead", async () => {
  const { answers } = core({ get_scan_progress: progress({ status: "idle" }) });
  delete answers.start_scan;
  await scan.start("full");
  expect(scan.get()).toMatchObject({ status: "idle", error: "start_scan is not there", errorOf: "full" });

  answers.get_scan_progress = progress({ scan_type: "scheduled" });
  await scan.start("full");
  expect(scan.get()).toMatchObject({
    status: "scanning",
    scanType: "scheduled",
    startTime: null,
    error: null,
  });
});

test.each([
  ["custom", { start_custom_scan: null }],
  ["recheck", { recheck_findings: 0 }],
] as const)("a %s scan without anything to do changes nothing", async (type, answers) => {
  const { callsOf } = core(answers);
  const before = scan.get();
  await scan.start(type);
  await ticks(4);
  expect({ ...scan.get() }).toEqual(before);
  expect(callsOf("get_scan_progress")).toEqual([]);
});

test("a decision stands against an answer from before it, and clears what it covers", async () => {
  const threats = [threat("a"), threat("b"), threat("c")];
  const { answers } = core({
    get_scan_progress: progress({ threats }),
    exclude_reported_threat_folder: { exclusion: {}, cleared: ["a", "b"] },
  });
  await scan.start("quick");
  await ticks(1);
  const { threatsFound } = scan.get();
  await ticks(1);
  expect(scan.get().threatsFound).toBe(threatsFound);

  await scan.excludeFolder("a");
  await scan.quarantine(["c"]);
  answers.get_scan_progress = progress({ status: "completed", threats });
  await ticks(1);
  const told = scan.get().lastScanResult!.findings.map(({ action, reviewable }) => [action, reviewable]);
  expect(told).toEqual([
    ["ignored", false],
    ["ignored", false],
    ["pending", true],
  ]);
  expect(scan.get().threatErrors).toEqual({ a: undefined, c: "quarantine_reported_threat is not there" });
});

const done = progress({ status: "completed", scan_type: "recheck", threats: [threat("a")] });
const still = { get_findings: [{ ...threat("a"), state: "needs_action" }] };

/** A core whose latest scan knows nothing of the file; the check of `files` files comes to `end`. */
function coreWithCheck(files: number | undefined, end: object, answers: object = {}) {
  const made = core({ get_findings: [], ...answers, get_scan_progress: progress({ status: "idle" }) });
  if (files !== undefined)
    made.answers.recheck_findings = () => {
      made.answers.get_scan_progress = end;
      return files;
    };
  return made;
}

test.each([
  ["nothing waits", 0, done, {}, true, "Nothing to decide: it is no longer waiting."],
  ["the check fails", undefined, done, {}, false, "recheck_findings is not there"],
  [
    "it is stopped",
    1,
    progress({ status: "cancelled" }),
    {},
    false,
    "The check was stopped before it finished.",
  ],
  [
    "the file is clean now",
    1,
    { ...done, threats: [] },
    {},
    true,
    "Checked again: not flagged any more. It is clean now, or it has gone.",
  ],
  [
    "the file cannot be read now",
    1,
    { ...done, threats: [] },
    still,
    false,
    "It could not be checked again, so it still waits.",
  ],
  [
    "the threat database is out of reach",
    1,
    { ...done, threats: [], cloud_unchecked: 1 },
    still,
    false,
    "Nothing was found in it, but the threat database did not answer. So it still waits.",
  ],
  [
    "it is known by now",
    1,
    { ...done, quarantined_ids: ["a"], reviewable_ids: [] },
    {},
    true,
    "Quarantined: it is now known to be harmful.",
  ],
  [
    "no decision is possible",
    1,
    { ...done, reviewable_ids: [] },
    {},
    false,
    "It is still flagged. What belongs to the system stays in its place.",
  ],
  [
    "known malware belongs to the system",
    1,
    { ...done, threats: [threat("a", { name: "Malware.Known.Signature" })], reviewable_ids: [] },
    {},
    false,
    "It is still flagged. What belongs to the system stays in its place. An administrator can delete it.",
  ],
  [
    "the decision is carried out",
    1,
    done,
    { trust_reported_threat: {} },
    true,
    "Marked safe. It will not be flagged again unless it changes.",
  ],
  ["the decision is refused", 1, done, {}, false, "trust_reported_threat is not there"],
  [
    "the check takes too long",
    1,
    progress(),
    {},
    false,
    "Still checking. The result will be on the Scan page.",
  ],
])("deciding again when %s", async (_name, files, end, answers, succeeded, text) => {
  coreWithCheck(files, end, answers);
  const outcome = decideAgain(threat("a"), "trust");
  await ticks(481);
  expect(await outcome).toEqual({ done: succeeded, text });
  expect(scan.get().starting).toBe(false);
});

test.each([
  ["quarantine", { done: true, text: "Quarantined. It can be restored from Quarantine." }],
  [
    "trust",
    {
      done: false,
      text: "It has changed since it was found, and is still flagged. Decide about it as it is now.",
    },
  ],
] as const)("to %s a file that has changed since it was found takes a new look at it", async (decision, told) => {
  const command = `${decision}_reported_threat`;
  const found = { ...done, scan_type: "quick" };
  const { answers, callsOf } = core({
    get_findings: [],
    get_scan_progress: found,
    recheck_findings: () => {
      answers.get_scan_progress = done;
      answers[command] = {};
      return 1;
    },
  });
  const refuse = (left: string[]) => () => {
    answers.get_scan_progress = { ...found, reviewable_ids: left };
    return Promise.reject("That is not possible.");
  };
  answers[command] = refuse(["a"]);
  expect(await decideAgain(threat("a"), decision)).toEqual({ done: false, text: "That is not possible." });
  expect(callsOf("recheck_findings")).toEqual([]);

  answers[command] = refuse([]);
  const outcome = decideAgain(threat("a"), decision);
  await ticks(4);
  expect(await outcome).toEqual(told);
  expect(callsOf("recheck_findings")).toHaveLength(1);
});

test("a file that got another name since the scan is looked at once more, and stands there under that name", async () => {
  const renamed = { ...threat("a"), path: "/home/me/renamed.sh", state: "needs_action" as const, source: null };
  const { answers, callsOf } = core({
    get_findings: [],
    get_scan_progress: { ...done, scan_type: "quick" },
    recheck_findings: 0,
  });
  await decideAgain(renamed, "quarantine");
  expect(callsOf("quarantine_reported_threat")).toEqual([]);
  expect(callsOf("recheck_findings")).toHaveLength(1);

  // The page may not know the new name yet.
  answers.get_findings = [renamed];
  answers.quarantine_reported_threat = {};
  answers.recheck_findings = () => {
    answers.get_scan_progress = { ...done, threats: [renamed] };
    return 1;
  };
  const outcome = decideAgain({ id: "a", path: "/home/me/before.sh" }, "quarantine");
  await ticks(4);
  expect((await outcome).done).toBe(true);

  const finding = { ...threat("a"), action: "pending" as const, reviewable: true };
  const quarantined = { ...renamed, action: "quarantined", state: "quarantined" as const };
  expect(asTheyStand([finding], [quarantined])).toMatchObject([{ path: renamed.path, state: "quarantined" }]);
});

test("decisions share one check, which nobody hears of, and later ones need none", async () => {
  const threats = [threat("a"), threat("b"), threat("c")];
  const { callsOf } = coreWithCheck(3, { ...done, threats, reviewable_ids: ["a", "b", "c"] }, {
    quarantine_reported_threat: {},
  });
  const { lastScanResult, status } = scan.get();
  const outcomes = [decideAgain(threats[0]!, "quarantine"), decideAgain(threats[1]!, "quarantine")];
  await settle();
  await scan.join();
  await ticks(4);
  outcomes.push(decideAgain(threats[2]!, "quarantine"));
  expect((await Promise.all(outcomes)).map(({ done }) => done)).toEqual([true, true, true]);
  expect(callsOf("recheck_findings")).toHaveLength(1);
  expect(callsOf("show_notification")).toEqual([]);
  expect(scan.get()).toMatchObject({ lastScanResult, status });
});

test("quarantining all files tells how many are done, and why one stays", async () => {
  const threats = Array.from({ length: 100 }, (_, at) => threat(`${at}`));
  const check = { ...done, threats, reviewable_ids: threats.map(({ id }) => id) };
  const { callsOf } = coreWithCheck(100, check, {
    quarantine_reported_threat: async ({ threatId }: { threatId: string }) => {
      await new Promise((taken) => setTimeout(taken, 10));
      if (threatId === "7") throw "The file is no longer there.";
    },
  });
  const told: number[] = [];
  const stop = quarantineAll.subscribe(() => told.push(quarantineAll.get().done));
  void quarantineAll.start();
  await ticks(3);
  void quarantineAll.start();
  quarantineAll.seen();
  expect(quarantineAll.get()).toMatchObject({ working: true, files: 100 });
  await ticks(4);
  stop();
  expect(quarantineAll.get()).toMatchObject({
    working: false,
    error: "1 file could not be quarantined: The file is no longer there.",
  });
  expect(callsOf("quarantine_reported_threat")).toHaveLength(100);
  expect(told.length).toBeLessThan(10);
  expect(told).toContain(24);
  quarantineAll.seen();
  expect(quarantineAll.get().error).toBeNull();
});

test.each([
  ["be read", [], "It could not be checked again, so it still waits."],
  ["be moved", done.threats, "It is still flagged. What belongs to the system stays in its place."],
])("quarantining a file that can't %s says why", async (_name, threats, why) => {
  coreWithCheck(1, { ...done, threats, reviewable_ids: [] }, still);
  void quarantineAll.start();
  await ticks(2);
  expect(quarantineAll.get()).toMatchObject({
    working: false,
    error: `1 file could not be quarantined: ${why}`,
  });
});

test("a check that something else ordered is only seen by who wants to scan meanwhile", async () => {
  const running = progress({ scan_type: "recheck" });
  core({ get_scan_progress: running, start_scan: () => Promise.reject("A scan is already running.") });
  await scan.join();
  expect(scan.get().status).toBe("idle");
  await scan.start("quick");
  expect(scan.get()).toMatchObject({ status: "scanning", scanType: "recheck" });
});
