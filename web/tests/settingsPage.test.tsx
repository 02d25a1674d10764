import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import SettingsPage from "../src/pages/settings/SettingsPage";
import { app } from "../src/stores/app";
import { fakeCore } from "./fakeCore";

test("settings that cannot be read are not shown as if they were on", async () => {
  const core = fakeCore();
  await act(async () => void render(<SettingsPage />));
  expect(screen.queryByRole("switch", { name: "Threat Alerts" })).toBeNull();

  core.answers.get_settings = { notify_scans: "false" };
  await userEvent.click(screen.getByText("Try again"));
  const on = (name: string) => screen.getByRole<HTMLInputElement>("switch", { name }).checked;
  expect([on("Threat Alerts"), on("Scan Notifications")]).toEqual([true, false]);
});

test("a refused choice goes back and says why below itself", async () => {
  const core = fakeCore({ get_settings: {}, get_autostart_enabled: true });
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
