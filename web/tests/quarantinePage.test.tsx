import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import { goTo } from "../src/core/router";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import QuarantinePage from "../src/pages/quarantine/QuarantinePage";
import ThreatPage from "../src/pages/threat/ThreatPage";
import { allDetections, recentDetections } from "../src/stores/detections";
import { protection } from "../src/stores/protection";
import { quarantine } from "../src/stores/quarantine";
import { fakeCore, later, PROTECTED, settle } from "./fakeCore";
import { threat } from "./scans";

const stores = [quarantine, recentDetections, allDetections] as const;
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

test("alerts are marked reviewed one after the other", async () => {
  const alert = (id: string) => ({ ...threat(id), action: "alerted", source: null, review: "alert" });
  const { answers, callsOf } = await open(QuarantinePage, {
    get_quarantine_items: [],
    get_detection_history: [alert("a"), alert("b")],
    mark_detection_reviewed: null,
  });
  expect(screen.getByRole("heading", { level: 1 }).textContent).toBe("2 alerts to review");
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
    "an older line of a file in quarantine",
    "/threat/old",
    [
      { ...reported, id: "held", action: "quarantined" },
      { ...reported, id: "old" },
    ],
    ["Restore held.sh", "Delete held.sh", "More for held.sh"],
  ],
  ["an alert", "/threat/a", [{ ...reported, action: "alerted", review: "alert" }], ["Mark reviewed: a.sh"]],
  ["a settled one", "/threat/a", [{ ...reported, action: "allowed" }], []],
  ["one that is not known", "/threat/b", [reported], []],
])("what can be done about %s", async (_name, path, get_detection_history, labels) => {
  goTo(path);
  await open(ThreatPage, { get_quarantine_items: [item("held")], get_detection_history });
  const buttons = screen.queryAllByRole("button", { name: /^(?!Copy the location)/ });
  expect(buttons.map((button) => button.ariaLabel)).toEqual(labels);
});

test("what was deleted is not said to be in quarantine, nor a file marked safe whose folder is excluded", async () => {
  const lines = [
    { ...threat("held"), action: "quarantined" },
    { ...threat("deleted"), action: "quarantined" },
    { ...threat("safe"), action: "allowed" },
    { ...threat("excluded", { path: "/home/rosa/tools/a/b.sh" }), action: "allowed" },
    { ...threat("beside", { path: "/home/rosa/tools-2/b.sh" }), action: "allowed" },
  ];
  const folder = { id: "1", kind: "folder", path: "/home/rosa/tools", sha256: null, added_at: "" };
  const restored = later<null>();
  const { answers } = await open(QuarantinePage, {
    get_detection_history: lines,
    get_quarantine_items: [item("held")],
    list_exclusions: [folder],
    restore_quarantine_item: () => restored.promise,
  });
  const outcomes = () => screen.getAllByRole("link").map((line) => line.lastElementChild!.textContent);
  const told = ["Quarantined", "Deleted", "Marked safe", "Its folder is excluded", "Marked safe"];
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
