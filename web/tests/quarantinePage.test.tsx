import { act, cleanup, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import { goTo } from "../src/core/router";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import Dashboard from "../src/pages/dashboard/Dashboard";
import QuarantinePage from "../src/pages/quarantine/QuarantinePage";
import ThreatPage from "../src/pages/threat/ThreatPage";
import { allDetections, recentDetections } from "../src/stores/detections";
import { foundFiles } from "../src/stores/foundFiles";
import { protection } from "../src/stores/protection";
import { quarantine } from "../src/stores/quarantine";
import { fakeCore, later, PROTECTED, settle } from "./fakeCore";
import { threat } from "./scans";

const stores = [quarantine, recentDetections, allDetections, foundFiles, protection] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => stores.forEach((store, at) => store.set(fresh[at] as never)));

const item = (id: string) => ({
  id,
  file_name: `${id}.sh`,
  original_path: `/Users/rosa/${id}.sh`,
  threat_name: "Known",
  severity: "critical",
  quarantined_at: "2025-03-07T08:00:00Z",
  size: 68,
});

async function open(Page: () => React.ReactNode, answers: Record<string, unknown>) {
  const core = fakeCore({ get_protection_status: PROTECTED, get_detection_history: [], ...answers });
  await act(async () => {
    render(
      <>
        <Page />
        <ConfirmationDialog />
      </>,
    );
    await settle();
  });
  return core;
}
const answer = (label: string) => userEvent.click(within(screen.getByRole("alertdialog")).getByText(label));

test.each([
  ["Restore", "restore_quarantine_item"],
  ["Delete", "delete_quarantine_item"],
])("%s asks first, and a file that could not leave is back with the reason", async (label, command) => {
  const { answers, callsOf } = await open(QuarantinePage, { get_quarantine_items: [item("a"), item("b")] });
  const press = () => userEvent.click(screen.getAllByText(label)[0]!);
  await press();
  await answer("Cancel");
  expect(callsOf(command)).toEqual([]);

  await press();
  await answer(label);
  expect(screen.getByText("a.sh")).toBeTruthy();
  expect(screen.getByRole("alert").textContent).toBe(`${command} is not there`);

  answers[command] = () => void (answers.get_quarantine_items = [item("b")]);
  const asked = callsOf("get_detection_history").length;
  await press();
  await answer(label);
  expect(callsOf(command).at(-1)!.args).toEqual({ itemId: "a" });
  expect(screen.queryByText("a.sh")).toBeNull();
  expect(screen.queryByRole("alert")).toBeNull();
  // What was found has changed with it.
  expect(callsOf("get_detection_history").length).toBeGreaterThan(asked);
});

test.each([
  ["a.sh", "a.sh is back in /Users/rosa."],
  ["a (restored 2).sh", "a.sh is back in /Users/rosa, as a (restored 2).sh."],
])("a restored file that is now %s is said to be there", async (name, told) => {
  const place = (path: string) => ({ id: path, kind: "file", path, sha256: "", added_at: "" });
  const { answers } = await open(QuarantinePage, {
    get_quarantine_items: [item("a")],
    restore_quarantine_item: () => void (answers.get_quarantine_items = []),
    list_exclusions: ["b (restored).sh", name, "a (restored).sh"].map((each) => place(`/Users/rosa/${each}`)),
  });
  await userEvent.click(screen.getByText("Restore"));
  await answer("Restore");
  expect(screen.getByRole("status").textContent).toBe(told);
});

test("a file that goes to quarantine while the page is open is listed", async () => {
  const { answers } = await open(QuarantinePage, { get_quarantine_items: [] });
  await act(() => protection.fetch());
  expect(screen.getByText("Nothing is in quarantine")).toBeTruthy();
  answers.get_quarantine_items = [item("new")];
  answers.get_protection_status = { ...PROTECTED, findings: { ...PROTECTED.findings, quarantined: 1 } };
  await act(() => protection.fetch());
  expect(await screen.findByText("new.sh")).toBeTruthy();
});

test("a quarantine that cannot be read is not shown as empty", async () => {
  const { answers } = await open(QuarantinePage, {});
  expect(screen.queryByText("Nothing is in quarantine")).toBeNull();
  answers.get_quarantine_items = [];
  await userEvent.click(screen.getByText("Try again"));
  expect(screen.getByText("Nothing is in quarantine")).toBeTruthy();
});

const alert = (id: string, path: string, more = {}) => ({
  ...threat(id, { path, threat_type: "ransomware" }),
  action: "alerted",
  source: null,
  review: "alert",
  ...more,
});

test("an attack is told in the same words on every page, before all that is less grave", async () => {
  const folders = ["2024/March", "2024", "", "2025"].map((name) => `/home/rosa/Documents/${name}`.replace(/\/$/, ""));
  const answers = {
    get_detection_history: [
      alert("tool", "/home/rosa/ncat", { threat_type: "Suspicious Process" }),
      ...folders.map((path, at) => alert(`alert-${at}`, path)),
    ],
    get_findings: [{ ...threat("note"), state: "needs_action", action: "reported" }],
    get_protection_status: {
      ...PROTECTED,
      overall_status: "threats",
      unresolved_threats: 1,
      findings: { ...PROTECTED.findings, needs_action: 1, alerts_to_review: 5 },
    },
  };
  const lead = () => [...document.querySelectorAll(".lead h1, .lead h1 + p")].map((text) => text.textContent!.trim());
  const told = (folders: string) => [
    "Something may be locking your files",
    `Many files in ${folders} changed at once, as ransomware does. If they no longer open and that wasn't you, switch off this computer now: Quelvane can't stop it. Get help before you use it again. A backup brings the files back.`,
  ];
  await open(Dashboard, answers);
  await act(() => protection.fetch());
  expect(lead()).toEqual(told("Documents and 3 other folders"));
  expect(screen.getByRole("heading", { name: "1 file waits for your decision" })).toBeTruthy();
  expect(document.querySelector(".primary")!.textContent).toBe("Show the alerts");
  cleanup();

  await open(QuarantinePage, answers);
  expect(lead()).toEqual(told("Documents and 3 other folders"));
  expect(screen.getByText(/^If all is well, mark the alerts reviewed\. .* the same folders raise no other/)).toBeTruthy();
  expect(screen.getByText(/^It was ncat\./)).toBeTruthy();
  expect(document.querySelector(".primary")).toBeNull();
  cleanup();

  goTo("/threat/alert-2");
  await open(ThreatPage, answers);
  expect(lead()).toEqual(told("Documents"));
});

test("a folder's long name doesn't push away what to do now", async () => {
  const long = "/home/rosa/Documents/" + "x".repeat(200);
  await open(QuarantinePage, { get_quarantine_items: [], get_detection_history: [alert("a", long)] });
  expect(screen.getByText(new RegExp(`^Many files in ${"x".repeat(40)}… changed at once`))).toBeTruthy();
});

test("alerts are marked reviewed one after the other", async () => {
  const { answers, callsOf } = await open(QuarantinePage, {
    get_quarantine_items: [],
    get_detection_history: [alert("a", "/tmp/a"), alert("b", "/tmp/b")],
    mark_detection_reviewed: null,
  });
  answers.get_detection_history = [];
  await userEvent.click(screen.getByText("Mark all reviewed"));
  expect(callsOf("mark_detection_reviewed").map(({ args }) => args)).toEqual([{ id: "a" }, { id: "b" }]);
  expect(screen.getByRole("heading", { level: 1 }).textContent).toBe("Quarantine");
});

test("of thousands of files only those near the visible ones are drawn", async () => {
  const items = Array.from({ length: 10_000 }, (_, at) => item(`file-${at}`));
  await open(QuarantinePage, { get_quarantine_items: items });
  const drawn = screen.getAllByRole("listitem");
  expect(drawn).toHaveLength(25);
  expect(drawn[0]!.getAttribute("aria-setsize")).toBe("10000");
  expect(screen.getByText("10,000 files are held here. They cannot run.")).toBeTruthy();
});

const reported = { ...threat("a"), action: "reported", source: "scan:quick", still_there: true };

test.each([
  ["a file that waits", "/threat/a", [reported], ["Quarantine a.sh", "Not a threat: a.sh", "More for a.sh"]],
  [
    "known malware that waits",
    "/threat/a",
    [{ ...reported, name: "Malware.Known.Signature" }],
    ["Quarantine a.sh", "More for a.sh"],
  ],
  [
    "an older line of a file in quarantine",
    "/threat/old",
    [
      { ...reported, id: "held", action: "quarantined" },
      { ...reported, id: "old" },
    ],
    ["Restore held.sh", "Delete held.sh", "More for held.sh"],
  ],
  [
    "a file in quarantine, after another of its name",
    "/threat/held",
    [
      { ...reported, id: "newer", action: "quarantined" },
      { ...reported, id: "held", action: "quarantined" },
    ],
    ["Restore held.sh", "Delete held.sh", "More for held.sh"],
  ],
  ["an alert", "/threat/a", [{ ...reported, action: "alerted", review: "alert" }], ["Mark reviewed: a.sh"]],
  ["a settled one", "/threat/a", [{ ...reported, action: "allowed" }], []],
  ["one that is not known", "/threat/b", [reported], []],
])("what can be done about %s", async (_name, path, get_detection_history, labels) => {
  goTo(path);
  await open(ThreatPage, { get_quarantine_items: [item("newer"), item("held")], get_detection_history });
  const buttons = screen.queryAllByRole("button", { name: /^(?!Copy the location)/ });
  expect(buttons.map((button) => button.ariaLabel)).toEqual(labels);
});

test("from a file that waits, the page goes on to one in quarantine", async () => {
  goTo("/threat/a");
  const held = { ...reported, id: "held", path: "/tmp/held.sh", action: "quarantined" };
  await open(ThreatPage, { get_quarantine_items: [item("held")], get_detection_history: [reported, held] });
  expect(screen.getByLabelText("Quarantine a.sh")).toBeTruthy();
  await act(async () => goTo("/threat/held"));
  expect(screen.getByLabelText("Restore held.sh")).toBeTruthy();
});

test("a detection opens however much was found since", async () => {
  goTo("/threat/old");
  const old = { ...reported, id: "old", path: "/tmp/old.sh" };
  await open(ThreatPage, {
    get_quarantine_items: [],
    get_detection_history: ({ opened }: { opened?: string }) => (opened === "old" ? [reported, old] : [reported]),
  });
  expect(screen.getByLabelText("Quarantine old.sh")).toBeTruthy();
});

test("the page of a file that waits says when somebody deletes it", async () => {
  goTo("/threat/a");
  const { answers } = await open(ThreatPage, { get_quarantine_items: [], get_detection_history: [reported] });
  expect(screen.getByText("Quarantine")).toBeTruthy();
  answers.get_detection_history = [{ ...reported, still_there: false }];
  answers.get_protection_status = { ...PROTECTED, findings: { ...PROTECTED.findings, gone: 1 } };
  await act(() => protection.fetch());
  expect(screen.getByRole("status").textContent).toBe("Gone");
  expect(screen.queryByText("Quarantine")).toBeNull();
});

test("what was deleted is not said to be in quarantine", async () => {
  const lines = [
    { ...threat("held"), action: "quarantined" },
    { ...threat("deleted"), action: "quarantined" },
  ];
  const restored = later<null>();
  const { answers } = await open(QuarantinePage, {
    get_detection_history: lines,
    get_quarantine_items: [item("held")],
    restore_quarantine_item: () => restored.promise,
  });
  const outcomes = () => screen.getAllByRole("link").map((line) => line.lastElementChild!.textContent);
  const told = ["Quarantined", "Deleted"];
  expect(outcomes()).toEqual(told);

  // On its way back it is in no list.
  await userEvent.click(screen.getByText("Restore"));
  await answer("Restore");
  answers.get_quarantine_items = [];
  await act(() => recentDetections.fetch());
  expect(outcomes()).toEqual(told);
  await act(async () => restored.resolve(null));

  answers.get_quarantine_items = () => Promise.reject("poisoned lock");
  await act(() => recentDetections.fetch());
  expect(outcomes()[1]).toBe("Quarantined");
});
