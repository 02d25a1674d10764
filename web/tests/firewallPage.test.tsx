import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import FirewallPage from "../src/pages/firewall/FirewallPage";
import { firewall } from "../src/stores/firewall";
import { fakeCore, settle } from "./fakeCore";

beforeEach(() => firewall.set({ value: null, error: null, refused: null }));

const all = (on: boolean) => ({ domain_enabled: on, private_enabled: on, public_enabled: on });

test("it says what is so, and claims nothing that it can't read any more", async () => {
  const core = fakeCore({ get_firewall_profile_status: all(true), open_mac_settings: null });
  await act(async () => {
    render(<FirewallPage />);
    await settle();
  });
  expect(screen.getByText("The macOS firewall is on.")).toBeTruthy();

  core.answers.get_firewall_profile_status = all(false);
  await act(firewall.fetch);
  expect(screen.getByRole("heading", { level: 1 }).textContent).toBe("The macOS firewall is off");
  await userEvent.click(screen.getByText("Open System Settings"));
  expect(core.callsOf("open_mac_settings")[0]!.args).toEqual({ page: "firewall" });

  core.answers.get_firewall_profile_status = () =>
    Promise.reject("Could not read the macOS firewall's state.");
  await act(firewall.fetch);
  expect(screen.getByRole("alert").textContent).toBe("Could not read the macOS firewall's state.");
  expect(document.body.textContent).not.toMatch(/firewall is (on|off)/);
  core.answers.get_firewall_profile_status = all(true);
  await userEvent.click(screen.getByText("Try again"));
  expect(screen.getByText("The macOS firewall is on.")).toBeTruthy();
});
