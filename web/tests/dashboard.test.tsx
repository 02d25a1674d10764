import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import Dashboard from "../src/pages/dashboard/Dashboard";
import { confirmation } from "../src/stores/confirmation";
import { foundFiles } from "../src/stores/foundFiles";
import { protection } from "../src/stores/protection";
import { scan } from "../src/stores/scan";
import { fakeCore, PROTECTED, settle } from "./fakeCore";
import { progress, threat } from "./scans";

const stores = [protection, foundFiles, scan] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => stores.forEach((store, at) => store.set(fresh[at] as never)));

async function open(answers: Record<string, unknown>) {
  const core = fakeCore({ get_protection_status: PROTECTED, get_findings: [], ...answers });
  await act(async () => {
    render(<Dashboard />);
    await protection.fetch();
    await settle();
  });
  return core;
}
const title = () => screen.getByRole("heading", { level: 1 }).textContent;
const score = () => screen.getByRole("img").getAttribute("aria-label");

const module = (name: string, status: string) => ({ id: name, name, enabled: status !== "inactive", status });
const counts = (some: object) => ({ ...PROTECTED.findings, ...some });
const [on, off, failed] = [module("A", "active"), module("B", "inactive"), module("C", "error")];

test.each([
  [{ modules: [on] }, "Protection is on", "Quick Scan"],
  [{ modules: [on], findings: null }, "Files may wait for your decision", "Try again"],
  [{ overall_status: "unknown" }, "Files may wait for your decision", "Try again"],
  [{ overall_status: "partial", modules: [on, off] }, "Protection is partly on", "Turn on B"],
  [
    { overall_status: "partial", modules: [on, failed] },
    "Protection is partly on",
    "Start C again",
  ],
  [
    { overall_status: "partial", modules: [on, failed], blocked_folders: ["Music"] },
    "Protection is partly on",
    "Open Protection",
  ],
  [{ overall_status: "at-risk", modules: [on, off, failed] }, "Most of the protection is not running", "Open Protection"],
  [{ overall_status: "disabled", modules: [off, failed] }, "Protection is not running", "Open Protection"],
  [
    { overall_status: "threats", unresolved_threats: 1, findings: counts({ needs_action: 1 }) },
    "1 file waits for your decision",
    "Quarantine it",
  ],
  [
    { overall_status: "threats", unresolved_threats: 1, findings: counts({ needs_action: 1, alerts_to_review: 2 }) },
    "2 alerts to review",
    "Show the alerts",
  ],
  [{ overall_status: "attention", findings: counts({ to_check: 1 }) }, "A Full Scan is advised", "Full Scan"],
])("of %j it says: %s", async (status, said, next) => {
  await open({ get_protection_status: { ...PROTECTED, ...status } });
  expect(title()).toBe(said);
  expect(document.querySelector(".primary")!.textContent).toBe(next);
});

test("a status that cannot be read is not made up, and an old one is told to be old", async () => {
  const { answers } = await open({ get_protection_status: () => Promise.reject("The store is locked.") });
  expect(title()).toBe("How this computer stands is not known");
  expect(score()).toBe("Security score — of 100, Checking…");

  answers.get_protection_status = PROTECTED;
  await userEvent.click(screen.getAllByText("Try again")[0]!);
  expect(title()).toBe("Protection is on");

  delete answers.get_protection_status;
  await act(protection.fetch);
  expect(screen.getByText(/^This is how it stood before\./)).toBeTruthy();
});

test("a module that cannot be turned on says why in its row", async () => {
  const core = await open({
    get_protection_status: { ...PROTECTED, overall_status: "partial", modules: [on, off] },
  });
  await userEvent.click(screen.getByText("Turn on B"));
  expect(core.callsOf("toggle_protection_module")[0]!.args).toEqual({ moduleId: "B", enabled: true });
  expect(screen.getByText("B").parentElement!.textContent).toBe("Btoggle_protection_module is not thereOff");
});

test("the worst file stands first, and each stays in its place to say what became of it", async () => {
  const found = (id: string, severity: string, state = "needs_action", action = "reported") => ({
    ...threat(id, { severity }),
    state,
    action,
  });
  const waiting = {
    ...PROTECTED,
    overall_status: "threats",
    unresolved_threats: 2,
    findings: counts({ needs_action: 2 }),
  };
  const core = await open({
    get_protection_status: waiting,
    get_findings: [found("mild", "medium"), found("bad", "critical"), found("old", "high", "gone")],
    get_scan_progress: progress({ status: "completed", scan_type: "recheck", threats: [threat("bad")] }),
    // Meanwhile a scan has found out about the other file.
    quarantine_reported_threat: () => {
      core.answers.get_findings = [
        found("mild", "medium", "cleared", "cleared"),
        found("bad", "critical", "quarantined", "quarantined"),
      ];
      core.answers.get_protection_status = PROTECTED;
    },
  });
  const records = () => [...document.querySelectorAll<HTMLElement>(".record")];
  const names = () => records().map((record) => record.querySelector(".name")!.textContent);
  expect(names()).toEqual(["bad.sh", "mild.sh"]);

  await userEvent.click(within(records()[0]!).getByText("Quarantine"));
  await screen.findByText("Quarantined. It can be restored from Quarantine.");
  await within(records()[1]!).findByText("Found clean");
  expect(names()).toEqual(["bad.sh", "mild.sh"]);
  expect(title()).toBe("Protection is on");

  core.answers.get_findings = [found("newer", "low")]; // of very many it tells the newest
  await act(() => foundFiles.fetch());
  expect(names()).toEqual(["bad.sh", "mild.sh", "newer.sh"]);
  expect(within(records()[1]!).queryByText("Quarantine")).toBeNull();
});

test("a file that is renamed keeps its place, and is decided on under its new name", async () => {
  const found = (id: string, path = threat(id).path) => ({ ...threat(id), path, state: "needs_action" });
  const core = await open({
    get_protection_status: { ...PROTECTED, unresolved_threats: 2, findings: counts({ needs_action: 2 }) },
    get_findings: [found("first"), found("second")],
  });
  const names = () => [...document.querySelectorAll(".record .name")].map((name) => name.textContent);
  core.answers.get_findings = [found("second"), found("first", "/home/me/renamed.sh")];
  await act(() => foundFiles.fetch());
  expect(names()).toEqual(["renamed.sh", "second.sh"]);
});

test("what another account puts there never stands before the person's own", async () => {
  const found = (id: string, severity: string) => ({ ...threat(id, { severity }), state: "needs_action" });
  const others = Array.from({ length: 20 }, (_, at) => ({ ...found(`other-${at}`, "critical"), of_others: true }));
  const core = await open({
    get_protection_status: { ...PROTECTED, unresolved_threats: 21, findings: counts({ needs_action: 21 }) },
    get_findings: [...others, found("first", "medium")],
  });
  const names = () => [...document.querySelectorAll(".record .name")].map((name) => name.textContent).slice(0, 3);
  expect(names()).toEqual(["first.sh", "other-0.sh", "other-1.sh"]);
  core.answers.get_findings = [found("second", "critical"), found("first", "medium"), ...others];
  await act(() => foundFiles.fetch());
  expect(names()).toEqual(["first.sh", "second.sh", "other-0.sh"]);
});

test("of very many files the worst stand first, and one button takes all of them", async () => {
  const files = Array.from({ length: 300 }, (_, at) => ({
    ...threat(`file-${at}`, { severity: at === 299 ? "critical" : "medium" }),
    state: "needs_action",
  }));
  const core = await open({
    get_protection_status: { ...PROTECTED, overall_status: "threats", unresolved_threats: 300 },
    get_findings: files,
    recheck_findings: 0,
  });
  const records = () => [...document.querySelectorAll(".record .name")].map((name) => name.textContent);
  expect([records().length, records()[0]]).toEqual([8, "file-299.sh"]);
  await userEvent.click(screen.getByText("Show 292 more"));
  expect(records().length).toBeGreaterThan(8);

  await userEvent.click(screen.getByText("Quarantine 300 files"));
  expect(core.callsOf("recheck_findings")).toHaveLength(0);
  await act(async () => confirmation.answer(true));
  expect(core.callsOf("recheck_findings")).toHaveLength(1);
});

test("files whose names are shown alike are two, and a decision reaches the right one", async () => {
  const found = (id: string) => ({ ...threat(id, { path: "/tmp/M\uFFFDller.bat" }), state: "needs_action", action: "reported" });
  const threats = [found("a"), found("b")];
  const core = await open({
    get_protection_status: { ...PROTECTED, overall_status: "threats", unresolved_threats: 2 },
    get_findings: threats,
    get_scan_progress: progress({ status: "completed", threats }),
    quarantine_reported_threat: null,
  });
  const records = [...document.querySelectorAll<HTMLElement>(".record")];
  expect(records).toHaveLength(2);
  await userEvent.click(within(records[1]!).getByText("Quarantine"));
  await screen.findByText("Quarantined. It can be restored from Quarantine.");
  expect(core.callsOf("quarantine_reported_threat")).toMatchObject([{ args: { threatId: "b" } }]);
});
