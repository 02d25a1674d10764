import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { platform } from "../src/core/platform";
import { UninstallPassword } from "../src/pages/settings/UninstallPassword";
import { fakeCore } from "./fakeCore";

const OFF = { available: true, on: false, managed: false };
const ON = { ...OFF, on: true };

async function show(answers: Parameters<typeof fakeCore>[0]) {
  const core = fakeCore(answers);
  await act(async () => void render(<UninstallPassword />));
  return core;
}
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const type = (label: string, text: string) => userEvent.type(screen.getByLabelText(label), text);

test("a password is set only when both fields hold the same, long enough", async () => {
  const core = await show({
    uninstall_lock_status: OFF,
    uninstall_lock_set: () => void (core.answers.uninstall_lock_status = ON),
  });
  await press("Set a password");
  expect(screen.queryByLabelText("Current password")).toBeNull();
  await type("New password", "1234567");
  await press("Save");
  expect(screen.getByRole("alert").textContent).toBe("Please use at least 8 characters.");
  await type("New password", "8");
  await press("Save");
  expect(screen.getByRole("alert").textContent).toBe("The two passwords are not the same.");
  expect(core.callsOf("uninstall_lock_set")).toEqual([]);

  await type("New password again", "12345678");
  await press("Save");
  expect(core.callsOf("uninstall_lock_set")[0]!.args).toEqual({ current: null, new: "12345678" });
  expect(screen.getByRole("status").textContent).toBe("The uninstall password is on.");
  await press("Change");
  expect(screen.getByLabelText<HTMLInputElement>("New password").value).toBe("");
});

test("a refusal keeps the form open, and a forgotten password goes with a new sign-in", async () => {
  const core = await show({
    uninstall_lock_status: ON,
    uninstall_lock_remove: () => {
      throw "That is not the current password.";
    },
    uninstall_lock_forgot: () => void (core.answers.uninstall_lock_status = OFF),
    auth_check: false,
  });
  await press("Turn off");
  await type("Current password", "wrong");
  await press("Turn off");
  expect(screen.getByRole("alert").textContent).toBe("That is not the current password.");
  expect(screen.getByLabelText<HTMLInputElement>("Current password").value).toBe("wrong");

  await press("Cancel");
  await press("Forgot it?");
  await press("Sign in and turn it off");
  expect(screen.getByRole("status").textContent).toBe("The uninstall password is off.");
  expect(core.callsOf("auth_check")).toHaveLength(1);
});

test("without a service, and under a company's password, there is nothing to press", async () => {
  platform.set({ os: "macos" });
  const core = await show({});
  expect(screen.getByText(/^Not on macOS yet: it needs/)).toBeTruthy();
  core.answers.uninstall_lock_status = { ...ON, managed: true };
  await act(async () => void render(<UninstallPassword />));
  expect(screen.getAllByText(/^Your company set this password/)).toBeTruthy();
  expect(screen.queryAllByRole("button")).toEqual([]);
});
