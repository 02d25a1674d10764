import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { cloudService } from "../src/core/cloudService";
import type { UpdateStatus } from "../src/core/features/updates";
import { UpdateBanner } from "../src/frame/UpdateBanner";
import { WhatsNewDialog } from "../src/frame/WhatsNewDialog";
import { AppUpdates } from "../src/pages/settings/AppUpdates";
import WhatsNewPage from "../src/pages/whats-new/WhatsNewPage";
import { updates } from "../src/stores/updates";
import { fakeCore, later, settle } from "./fakeCore";

const NONE: UpdateStatus = {
  phase: "up_to_date",
  current_version: "0.4.16",
  available: null,
  progress: null,
  error: null,
  blocked: null,
  not_installed: null,
  last_checked_at: "2025-03-07T08:02:00",
  auto_check: true,
  service_updates: false,
  whats_new_from: null,
  whats_new_notes: null,
};
const OFFERED: UpdateStatus = {
  ...NONE,
  phase: "available",
  available: { version: "0.4.17", date: null, notes: null },
};
const READY: UpdateStatus = { ...OFFERED, phase: "ready", progress: 100 };
const empty = updates.get();

beforeEach(() => updates.set(empty));

const text = () => document.body.textContent;

test("a banner that was sent away comes back with a new check, and for the steps that follow", async () => {
  const core = fakeCore({ update_status: OFFERED });
  render(<UpdateBanner />);
  await act(updates.init);
  await userEvent.click(screen.getByText("Later"));
  expect(text()).toBe("");
  const tell = (status: UpdateStatus) => act(async () => core.emit("update://status", status));
  await tell(OFFERED);
  expect(text()).toBe("");
  await tell({ ...OFFERED, phase: "checking" });
  await tell({ ...OFFERED, error: "It was cut." });
  expect(text()).toContain("Quelvane 0.4.17 is available.");
  expect(screen.getByRole("alert").textContent).toBe("It was cut.");
  await tell({ ...OFFERED, phase: "downloading", progress: 38 });
  expect(text()).toBe("Downloading 0.4.17…38%");
  await tell(READY);
  expect(text()).toContain("is downloaded and verified. Restart to finish — protection pauses");
  await tell({ ...READY, service_updates: true });
  expect(text()).toContain("It installs by itself once you close or minimise this window");

  const late = later<UpdateStatus>();
  core.answers.update_check = () => late.promise;
  const checked = updates.check();
  await tell(READY);
  late.resolve(OFFERED);
  await act(() => checked);
  expect(updates.get().status!.phase).toBe("ready");
});

test("a banner that was sent away comes back when the install is refused", async () => {
  const core = fakeCore({ update_status: READY });
  core.answers.update_install = () => {
    core.emit("update://status", OFFERED);
    throw "Version 0.4.17 is: choose Update now.";
  };
  render(<UpdateBanner />);
  await act(updates.init);
  act(updates.dismissBanner);
  await userEvent.click(screen.getByText("Restart & update"));
  expect(screen.getByRole("alert").textContent).toBe("Version 0.4.17 is: choose Update now.");
});

test("an install is asked for once, and a refused one says why until something else is tried", async () => {
  vi.useFakeTimers();
  const refusal = later<null>();
  const core = fakeCore({ update_status: READY, update_install: () => refusal.promise });
  render(<AppUpdates />);
  await act(updates.init);
  act(() => screen.getByText("Restart & update").click());
  act(() => void updates.install());
  expect(screen.getByText<HTMLButtonElement>("Restarting…").disabled).toBe(true);
  expect(core.callsOf("update_install")).toHaveLength(1);
  await act(async () => refusal.reject("No space left on device (os error 28)"));
  expect(screen.getByRole("alert").textContent).toBe("No space left on device (os error 28)");

  core.answers.update_install = null;
  await act(updates.install);
  expect(screen.queryByRole("alert")).toBeNull();
  expect(updates.get().installing).toBe(true);
  act(() => vi.advanceTimersByTime(30_000));
  expect(updates.get().installing).toBe(false);
});

test("the settings tell the versions, and why the last install did not take", async () => {
  fakeCore({ update_status: { ...OFFERED, not_installed: "It did not install." } });
  render(<AppUpdates />);
  expect(text()).toContain("Installed version…");
  await act(updates.init);
  for (const told of [
    "Installed version0.4.16",
    "Latest version0.4.17",
    "07-Mar-2025, 8:02 am",
    "It did not install.",
  ])
    expect(text()).toContain(told);
  expect(text()).toContain(
    "Checks a few minutes after start, then every 6 hours, and downloads new versions by itself.",
  );
  await userEvent.click(screen.getByRole("switch"));
  expect(screen.getByRole("alert").textContent).toBe("update_set_auto_check is not there");
});

test("who can't install a newer version hears who can, and gets no button for it", async () => {
  fakeCore({ update_status: { ...OFFERED, blocked: "Anna can update it." }, get_release_notes: [] });
  render(
    <>
      <UpdateBanner />
      <AppUpdates />
    </>,
  );
  await act(updates.init);
  expect(screen.getAllByText("Anna can update it.")).toHaveLength(2);
  expect(screen.getAllByRole("button").map((button) => button.textContent)).toEqual(["Later", "Check for updates"]);
});

const RELEASES = ["0.4.17", "0.4.16"].map((version) => ({
  version,
  published_at: "2025-02-28",
  notes: `- ${version}`,
}));

test("the page checks when it opens, unless that was done just now", async () => {
  const core = fakeCore({ update_status: NONE, update_check: NONE, get_release_notes: RELEASES });
  const opened = async (status: Partial<UpdateStatus>) => {
    core.calls.length = 0;
    updates.set({ status: { ...NONE, ...status } });
    const page = render(<WhatsNewPage />);
    await act(settle);
    page.unmount();
    return core.callsOf("update_check").length;
  };
  const now = new Date().toISOString();
  expect(await opened({})).toBe(1);
  expect(await opened({ last_checked_at: now })).toBe(0);
  expect(await opened({ last_checked_at: now, phase: "error" })).toBe(1);
  expect(await opened({ phase: "ready", available: OFFERED.available })).toBe(0);
});

test("release notes that cannot be loaded anew stay, and the page says so", async () => {
  const now = new Date().toISOString();
  const core = fakeCore({ get_release_notes: RELEASES });
  updates.set({ status: { ...NONE, last_checked_at: now } });
  await act(async () => void render(<WhatsNewPage />));
  const marks = screen.getAllByRole("heading", { level: 2 }).map((heading) => heading.textContent);
  expect(marks).toEqual(["Version 0.4.1728-Feb-2025New", "Version 0.4.1628-Feb-2025Installed"]);
  expect(text()).toContain("It is the latest, as of");

  core.answers.get_release_notes = () => {
    throw "Could not reach Quelvane. Reference QV-1.";
  };
  await act(updates.fetchReleases);
  expect(screen.getByRole("alert").textContent).toMatch(
    /^Showing the release notes loaded at .*\. Could not check for newer ones\. Could not reach Quelvane\. Reference QV-1\.$/,
  );
  expect(text()).toContain("It tries again by itself, or use Check for updates. It last found this version");
  act(() =>
    updates.set({ status: { ...NONE, phase: "error", auto_check: false }, actionError: "No store." }),
  );
  expect(text()).toContain("could not reach its update server. Use Check for updates.");
  expect(text()).toContain("No store.");
});

test("after an update the dialog shows what changed once", async () => {
  const updated = { ...NONE, whats_new_from: "0.4.15" };
  const core = fakeCore({
    update_status: updated,
    get_release_notes: RELEASES,
    update_dismiss_whats_new: updated,
  });
  render(<WhatsNewDialog />);
  await act(updates.init);
  expect(text()).toContain("Updated to version 0.4.16from 0.4.150.4.16");
  expect(document.activeElement!.textContent).toBe("Got it");
  await userEvent.keyboard("{Escape}");
  expect(text()).toBe("");
  expect(core.callsOf("update_dismiss_whats_new")).toHaveLength(1);

  act(() => updates.set({ releases: null, status: { ...updated, whats_new_from: "0.4.14" } }));
  core.answers.get_release_notes = undefined;
  act(() => updates.set({ releases: null, releasesError: "Could not reach Quelvane." }));
  expect(text()).toContain("The list of changes could not be loaded right now.");
  expect(screen.getByRole("alert").textContent).toBe("Could not reach Quelvane.");
});

test("without a cloud service there is nothing newer to hear of, and nothing is asked for", async () => {
  cloudService.set({ exists: false });
  const { calls } = fakeCore();
  updates.set({ status: { ...NONE, whats_new_from: "0.4.15" } });
  const page = render(<WhatsNewPage />);
  expect(text()).toMatch(/^What's newThis build of Quelvane has no cloud service yet[^.]*\.$/);
  page.unmount();
  render(<WhatsNewDialog />);
  expect(text()).toBe("Updated to version 0.4.16from 0.4.15Got it");
  expect(calls).toEqual([]);
});

test("without a cloud service Settings promises no updates", () => {
  cloudService.set({ exists: false });
  fakeCore({});
  render(<AppUpdates />);
  expect(screen.getByText(/hears of no newer version/)).toBeTruthy();
  for (const promise of [/Last checked/, /Update automatically/, /Check for updates/])
    expect(screen.queryByText(promise)).toBeNull();
});
