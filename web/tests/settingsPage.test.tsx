import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import SettingsPage from "../src/pages/settings/SettingsPage";
import { app } from "../src/stores/app";
import { fakeCore } from "./fakeCore";

const SCHEDULE = { enabled: true, scan_type: "quick", frequency: "weekly", time: "2:5", day_of_week: null };
/** What the sections answer that a test is not about. */
const others = {
  get_scan_schedule: { ...SCHEDULE, saved: true, next_run: null, owed: false },
  list_exclusions: [],
  carried_over_exclusions: [],
};

test("settings that cannot be read are not shown as if they were on", async () => {
  const core = fakeCore({ ...others });
  await act(async () => void render(<SettingsPage />));
  expect(screen.queryByRole("switch", { name: "Threat Alerts" })).toBeNull();

  core.answers.get_settings = { notify_scans: "false" };
  await userEvent.click(screen.getByText("Try again"));
  const on = (name: string) => screen.getByRole<HTMLInputElement>("switch", { name }).checked;
  expect([on("Threat Alerts"), on("Scan Notifications")]).toEqual([true, false]);
});

test("a refused choice goes back and says why below itself", async () => {
  const core = fakeCore({ ...others, get_settings: {}, get_autostart_enabled: true });
  await act(async () => void render(<SettingsPage />));

  await userEvent.click(screen.getByRole("radio", { name: "Light" }));
  expect(app.get().theme).toBe("dark");
  expect(screen.getByRole("alert").previousElementSibling!.textContent).toBe("Theme");

  core.answers.set_setting = null;
  await userEvent.click(screen.getByRole("radio", { name: "Light" }));
  expect(document.documentElement.className).toBe("light");
  expect(screen.queryByRole("alert")).toBeNull();

  const boot = screen.getByRole<HTMLInputElement>("switch", { name: "Start on Boot" });
  await userEvent.click(boot);
  expect(boot.checked).toBe(true);
  expect(screen.getByRole("alert").textContent).toBe("set_autostart_enabled is not there");
});

test("gaming mode is switched, and goes back when the core refuses", async () => {
  const core = fakeCore({ ...others, get_settings: {}, get_gaming_mode: false, set_gaming_mode: null });
  await act(async () => void render(<SettingsPage />));
  const gamingMode = screen.getByRole<HTMLInputElement>("switch", { name: "Gaming mode" });

  await userEvent.click(gamingMode);
  expect(core.callsOf("set_gaming_mode")[0]!.args).toEqual({ enabled: true });
  expect(gamingMode.checked).toBe(true);

  core.answers.get_gaming_mode = true;
  delete core.answers.set_gaming_mode;
  await userEvent.click(gamingMode);
  expect(gamingMode.checked).toBe(true);
  expect(screen.getByText("set_gaming_mode is not there")).toBeTruthy();
});

test("a schedule is saved whole, and a refused one goes back", async () => {
  const core = fakeCore({ ...others, get_settings: {}, set_scan_schedule: null });
  await act(async () => void render(<SettingsPage />));
  const saved = () => core.callsOf("set_scan_schedule").at(-1)!.args;

  await userEvent.click(screen.getByRole("radio", { name: "Fri" }));
  expect(saved()).toEqual({ config: { ...SCHEDULE, day_of_week: 5 } });

  const time = screen.getByLabelText<HTMLInputElement>("Time");
  expect(time.value).toBe("02:05");
  await act(async () => void fireEvent.blur(time));
  expect(core.callsOf("set_scan_schedule")).toHaveLength(1);
  fireEvent.change(time, { target: { value: "14:30" } });
  await act(async () => void fireEvent.blur(time));
  expect(saved()).toMatchObject({ config: { time: "14:30" } });

  fireEvent.change(time, { target: { value: "noon" } });
  await act(async () => void fireEvent.blur(time));
  expect([time.value, core.callsOf("set_scan_schedule").length]).toEqual(["noon", 2]);
  expect(screen.getByText(/^Choose a time for the scan/)).toBeTruthy();
  fireEvent.change(time, { target: { value: "8 pm" } });
  expect(screen.queryByText(/^Choose a time for the scan/)).toBe(null);
  await act(async () => void fireEvent.blur(time));
  expect(saved()).toMatchObject({ config: { time: "20:00" } });

  delete core.answers.set_scan_schedule;
  await userEvent.click(screen.getByRole("radio", { name: "Daily" }));
  expect(screen.getByRole<HTMLInputElement>("radio", { name: "Weekly" }).checked).toBe(true);
  expect(screen.getByText("set_scan_schedule is not there")).toBeTruthy();
});

test("a double click removes one exclusion, not also the next that moves up", async () => {
  const list = ["a", "b"].map((id) => ({ id, kind: "folder", path: `/Users/rosa/${id}` }));
  const core = fakeCore({
    ...others,
    get_settings: {},
    list_exclusions: list,
    remove_exclusion: () => void (core.answers.list_exclusions = list.slice(1)),
  });
  await act(async () => void render(<SettingsPage />));
  await userEvent.click(screen.getByRole("button", { name: "Remove /Users/rosa/a" }));
  const next = screen.getByRole("button", { name: "Remove /Users/rosa/b" });
  await act(async () => void fireEvent.click(next, { detail: 2 }));
  expect(core.callsOf("remove_exclusion")).toHaveLength(1);
});

test("exclusions are added and removed, and those not in force are told", async () => {
  const [folder, file] = ["folder", "file"].map((kind) => ({ id: kind, kind, path: `/Users/rosa/${kind}` }));
  const core = fakeCore({
    ...others,
    get_settings: {},
    list_exclusions: [folder],
    carried_over_exclusions: [file],
    remove_exclusion: () => void (core.answers.list_exclusions = []),
  });
  await act(async () => void render(<SettingsPage />));
  expect(screen.getByText("Folder not scanned")).toBeTruthy();
  expect(screen.getByText("1 exclusion from before this update is not in force")).toBeTruthy();

  await userEvent.click(screen.getByRole("button", { name: "Remove /Users/rosa/folder" }));
  expect(core.callsOf("remove_exclusion")[0]!.args).toEqual({ id: "folder" });
  expect(screen.getByText(/^Nothing is excluded\./)).toBeTruthy();

  await userEvent.click(screen.getByText("Keep them"));
  expect(screen.getByText("keep_carried_over_exclusions is not there")).toBeTruthy();
});
