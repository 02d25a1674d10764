import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { platform } from "../src/core/platform";
import { goTo } from "../src/core/router";
import { Layout } from "../src/frame/Layout";
import { loadPage } from "../src/frame/pages";
import { account } from "../src/stores/account";
import { app } from "../src/stores/app";
import { confirmation } from "../src/stores/confirmation";
import { fleet } from "../src/stores/fleet";
import { protection } from "../src/stores/protection";
import { scan } from "../src/stores/scan";
import { fakeCore, PROTECTED, settle } from "./fakeCore";

const unknown = protection.get();

beforeAll(() => Promise.all(["/scan", "/privacy", "/health", "/quarantine", "/settings"].map(loadPage)));

beforeEach(() => {
  protection.set(unknown);
  app.set({ sidebarCollapsed: false });
  platform.set({ os: "macos" });
  goTo("/");
});

async function open(answers: Record<string, unknown> = { get_protection_status: PROTECTED }) {
  const core = fakeCore(answers);
  await act(async () => {
    render(<Layout />);
    await settle();
  });
  return core;
}

const FILE = { threat_name: "Known", severity: "critical", quarantined_at: "2025-03-07T08:00:00Z", size: 68 };
const HEALTH = { cpu_usage: 1, memory_total_gb: 8, memory_used_gb: 1, disk_total_gb: 9, disk_used_gb: 1 };
const links = () => [...document.querySelectorAll(".nav a")].map((link) => link.textContent);

test("macOS lists seven pages and draws the window's buttons itself", async () => {
  await open();
  expect(links()).toEqual([
    "Dashboard",
    "Scan",
    "Protection",
    "Quarantine",
    "Firewall",
    "Privacy",
    "Settings",
  ]);
  expect(screen.queryByTitle("Close")).toBeNull();
});

test("without an answer about the system, the window is as on Windows", async () => {
  platform.set({ os: "windows" });
  const core = await open();
  await platform.ask();
  expect(links()).toHaveLength(13);
  await userEvent.click(screen.getByTitle("Minimize"));
  expect(core.callsOf("plugin:window|minimize")).toEqual([
    { command: "plugin:window|minimize", args: { label: "main" } },
  ]);
});

test("nothing is claimed that the core has not said", async () => {
  await open({});
  await act(async () => goTo("/settings"));
  expect(screen.getByRole("link", { name: /Security score/ }).textContent).toBe("—/100Checking…");
  expect(screen.queryByText("AI Active")).toBeNull();
});

test("the keyboard begins with the page that opens, and the menu stays where it is", async () => {
  await open();
  const above = () => document.querySelector(".nav")!.previousElementSibling;
  expect(above()).toBeNull();
  await act(async () => goTo("/settings"));
  expect(document.activeElement).toBe(document.querySelector("main"));
  expect(above()).toBeNull();
});

test("Tab goes around the window without a stop where nothing is", async () => {
  await open();
  const first = screen.getByText("Sign In");
  act(() => first.focus());
  // As the web view does: it leaves the page at both ends.
  await userEvent.tab({ shift: true });
  await vi.waitFor(() => expect(document.activeElement).not.toBe(document.body));
  const last = document.activeElement;
  expect(last).not.toBe(first);
  await userEvent.tab();
  await vi.waitFor(() => expect(document.activeElement).toBe(first));
});

test("where a control is gone, the keyboard goes on with what follows, and else with what was before", async () => {
  const item = (id: string) => ({ ...FILE, id, file_name: id, original_path: `/Users/rosa/${id}` });
  const { answers } = await open({
    get_protection_status: PROTECTED,
    get_quarantine_items: ["a", "b", "c"].map(item),
    get_detection_history: [],
  });
  await act(async () => goTo("/quarantine"));
  answers.delete_quarantine_item = ({ itemId }: { itemId: string }) => {
    answers.get_quarantine_items = (answers.get_quarantine_items as { id: string }[]).filter(({ id }) => id !== itemId);
  };
  const user = userEvent.setup();
  const remove = async (name: string) => {
    act(() => screen.getByRole("button", { name: `Delete ${name}` }).focus());
    await user.keyboard("{Enter}{Tab}{Enter}");
  };
  const isIn = (name: string) => () =>
    expect(document.activeElement!.closest("[role=listitem]")?.textContent).toContain(name);
  await remove("b");
  await vi.waitFor(isIn("c"));
  await remove("c");
  await vi.waitFor(isIn("a"));
  await remove("a");
  await vi.waitFor(() => expect(document.activeElement).toBe(document.querySelector("main")));
});

test("a link leads to its section, though what stands above that comes later, and typing begins there", async () => {
  platform.set({ os: "windows" });
  const shown = vi.spyOn(Element.prototype, "scrollIntoView");
  await open();
  act(() => goTo("/privacy"));
  fireEvent.click(screen.getByText("Check a website"));
  await act(settle);
  expect(document.querySelector("h1")!.textContent).toBe("Device Health");
  const places = shown.mock.contexts.map((place) => (place as Element).id);
  expect(places).toEqual(["website", "website"]);
  expect(document.activeElement).toBe(screen.getByLabelText("The website's address"));
});

test("a page that the sidebar doesn't list leads back, step by step", async () => {
  await open();
  const back = async () => {
    const left = new Promise((done) => addEventListener("popstate", done, { once: true }));
    await act(async () => {
      fireEvent.click(screen.getByRole("link", { name: "Back" }));
      await left;
    });
    return location.pathname;
  };
  for (const page of ["/quarantine", "/threat/a", "/threat/b"]) act(() => goTo(page));
  expect(await back()).toBe("/threat/a");
  expect(await back()).toBe("/quarantine");
  expect(screen.queryByRole("link", { name: "Back" })).toBeNull();
});

test("Back leads to where people were on the page, by the keyboard too", async () => {
  await open({ get_protection_status: PROTECTED, get_system_health: HEALTH });
  const main = () => document.querySelector("main")!;
  main().scrollTop = 232;
  act(() => goTo("/performance#large"));
  expect(main().scrollTop).toBe(0);
  const left = new Promise((done) => addEventListener("popstate", done, { once: true }));
  await act(async () => {
    fireEvent.keyDown(main(), { key: "ArrowLeft", altKey: true });
    await left;
  });
  expect(main().scrollTop).toBe(232);
  expect(document.activeElement!.textContent).toBe("See what fills the disk");
});

test("where the window opened with such a page, the Dashboard is behind it", async () => {
  history.replaceState(null, "", "/health");
  dispatchEvent(new PopStateEvent("popstate"));
  await open();
  fireEvent.click(screen.getByRole("link", { name: "Back" }));
  expect(location.pathname).toBe("/");
});

test("a page that opens behind a question leaves the keyboard to the question", async () => {
  const core = await open();
  await act(async () => void confirmation.ask({ title: "Delete it?", confirm: "Delete" }));
  const before = document.activeElement;
  expect(before?.textContent).toBe("Cancel");
  await act(async () => core.emit("app://open-page", "/quarantine"));
  expect(location.pathname).toBe("/quarantine");
  await vi.waitFor(() => expect(document.activeElement).toBe(before), 30_000);
  await userEvent.keyboard("{Escape}");
  expect(confirmation.get().question).toBeNull();
});

test("Ctrl with a number opens a page, unless somebody writes or a question is open", async () => {
  await open();
  const press = (key: string, more = {}, target: Element = document.body) =>
    act(async () => void fireEvent.keyDown(target, { key, ctrlKey: true, ...more }));

  await press("2");
  expect(location.pathname).toBe("/scan");
  await press(",");
  expect(location.pathname).toBe("/settings");
  await press("1", { altKey: true });
  await press("1", { ctrlKey: false });
  await press("9");
  expect(location.pathname).toBe("/settings");

  const field = document.body.appendChild(document.createElement("input"));
  await press("1", {}, field);
  field.remove();
  expect(location.pathname).toBe("/settings");

  void confirmation.ask({ title: "Sure?", confirm: "Yes" });
  await press("1");
  expect(location.pathname).toBe("/settings");
  await act(async () => confirmation.answer(false));

  await press("b");
  expect(app.get().sidebarCollapsed).toBe(true);
});

test("Ctrl+Q and Ctrl+F start a scan on its page, and Escape stops it", async () => {
  const core = await open({ get_protection_status: PROTECTED, start_scan: "started", cancel_scan: null });
  const press = (key: string, ctrlKey = true) =>
    act(async () => void fireEvent.keyDown(document.body, { key, ctrlKey }));
  await press("Escape", false);
  await press("f");
  expect(location.pathname).toBe("/scan");
  await press("q");
  expect(core.callsOf("start_scan").map(({ args }) => args)).toEqual([{ scanType: "full" }]);
  expect(core.callsOf("cancel_scan")).toEqual([]);
  await press("Escape", false);
  expect(core.callsOf("cancel_scan")).toHaveLength(1);
  await act(async () => scan.stopWaiting());
});

test("Escape closes what a sign-in has left to say, and stops the scan only after that", async () => {
  const core = await open({
    get_protection_status: PROTECTED,
    sign_in: () => Promise.reject("No browser."),
    cancel_scan: null,
  });
  const press = () => act(async () => void fireEvent.keyDown(document.body, { key: "Escape" }));
  await act(() => account.signIn());
  scan.set({ status: "scanning" });
  expect(screen.getByText("No browser.")).toBeTruthy();
  await press();
  expect(screen.queryByText("No browser.")).toBeNull();
  expect(core.callsOf("cancel_scan")).toEqual([]);
  await press();
  expect(core.callsOf("cancel_scan")).toHaveLength(1);
  scan.set({ status: "idle" });
});

test("opens the page that a launch asks for, once", async () => {
  const core = await open({ take_pending_page: "/privacy" });
  expect(location.pathname).toBe("/privacy");

  await act(async () => core.emit("app://open-page", "/quarantine"));
  expect(location.pathname).toBe("/quarantine");
  expect(core.callsOf("take_pending_page")).toHaveLength(2);

  await act(async () => core.emit("app://open-page", "https://example.com"));
  expect(location.pathname).toBe("/quarantine");
});

test("asks for the protection every five seconds while the window can be seen", async () => {
  vi.useFakeTimers();
  const core = await open();
  const asked = () => core.callsOf("get_protection_status").length;
  expect(asked()).toBe(1);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(asked()).toBe(3);

  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(asked()).toBe(3);
  hidden.mockReturnValue(false);
  await act(async () => void document.dispatchEvent(new Event("visibilitychange")));
  expect(asked()).toBe(4);
  hidden.mockRestore();
});

test("asks every ten minutes whether this computer is in a company, and keeps the last answer", async () => {
  vi.useFakeTimers();
  const core = await open({ get_protection_status: PROTECTED, fleet_status: { enrolled: true } });
  expect(fleet.get().value?.enrolled).toBe(true);
  delete core.answers.fleet_status;
  await act(() => vi.advanceTimersByTimeAsync(600_000));
  expect(core.callsOf("fleet_status")).toHaveLength(2);
  expect(fleet.get().value?.enrolled).toBe(true);
});

test("asks again about the company when the protection service takes the work over", async () => {
  const core = await open({ get_protection_status: { ...PROTECTED, runs_in_app: true }, fleet_status: null });
  const before = core.callsOf("fleet_status").length;
  core.answers.get_protection_status = PROTECTED;
  await act(async () => protection.fetch());
  expect(core.callsOf("fleet_status")).toHaveLength(before + 1);
});

test("the title bar moves the window, but not from its controls and not for a click", async () => {
  platform.set({ os: "windows" });
  const core = await open();
  const drag = (target: Element, to: number) => {
    fireEvent.mouseDown(target, { button: 0, buttons: 1, screenX: 5 });
    fireEvent.mouseMove(target, { buttons: 1, screenX: to });
    fireEvent.mouseMove(target, { buttons: 1, screenX: to + 1 });
  };
  drag(screen.getByTitle("Close"), 9);
  fireEvent.mouseDown(screen.getByText("QUELVANE"), { button: 0, buttons: 1, screenX: 5 });
  fireEvent.mouseMove(screen.getByText("QUELVANE"), { buttons: 1, screenX: 5 });
  expect(core.callsOf("plugin:window|start_dragging")).toEqual([]);
  drag(screen.getByText("QUELVANE"), 9);
  expect(core.callsOf("plugin:window|start_dragging")).toHaveLength(1);
});
