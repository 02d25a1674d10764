import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import type { SetupCheck } from "../src/core/features/setupChecks";
import { SetupChecks } from "../src/pages/protection/SetupChecks";
import { setupChecks } from "../src/stores/setupChecks";
import { fakeCore, later, settle } from "./fakeCore";

const fresh = setupChecks.get();
beforeEach(() => setupChecks.set(fresh));

const check = (id: string, status: SetupCheck["status"]): SetupCheck => ({
  id,
  category: "System",
  name: id,
  description: `${id} was looked at`,
  status,
  severity: "low",
  recommendation: status === "Pass" ? null : `Mend ${id}.`,
});
const result = (...checks: SetupCheck[]) => ({
  checks,
  total_checks: checks.length,
  passed: checks.filter(({ status }) => status === "Pass").length,
  warnings: checks.filter(({ status }) => status === "Warning").length,
  critical: checks.filter(({ status }) => status === "Fail").length,
  not_checked: checks.filter(({ status }) => status === "Unknown").length,
});

async function open(answers: Record<string, unknown>) {
  const core = fakeCore(answers);
  await act(async () => {
    render(<SetupChecks />);
    await settle();
  });
  return core;
}
const row = (name: string) => screen.getByText(name).closest("li")!;

test("what is open stands first, the worst on top, and what can be mended has a button", async () => {
  const answer = later();
  await open({ check_vulnerabilities: () => answer.promise });
  expect(screen.getByText(/^Asking this computer how it is set up\./)).toBeTruthy();
  expect(screen.getByText<HTMLButtonElement>("Checking…").disabled).toBe(true);
  const checks = [
    check("os_version", "Pass"),
    check("temp_files", "Warning"),
    check("firewall", "Fail"),
    check("sip", "Unknown"),
    check("guest_account", "Unknown"),
  ];
  await act(async () => answer.resolve(result(...checks)));
  expect(screen.getByText("1/5")).toBeTruthy();
  expect(screen.getByText("1 critical, 1 warning")).toBeTruthy();
  expect(screen.getByText("1 passed, 2 not checked")).toBeTruthy();
  const names = screen
    .getAllByRole("listitem")
    .map((item) => item.firstElementChild!.firstChild!.textContent);
  expect(names).toEqual(["firewall", "temp_files", "os_version", "sip", "guest_account"]);
  const fixes = screen.getAllByText("Fix").map((button) => button.getAttribute("aria-label"));
  expect(fixes).toEqual(["Fix temp_files"]);
});

test("a refused fix says why in its row; one that worked keeps its place and tells what it did", async () => {
  const { answers } = await open({
    check_vulnerabilities: result(check("os_version", "Pass"), check("temp_files", "Warning")),
    fix_vulnerability: () => Promise.reject("They are in use."),
  });
  await userEvent.click(screen.getByText("Fix"));
  expect(within(row("temp_files")).getByRole("alert").textContent).toBe("They are in use.");

  answers.fix_vulnerability = "Removed 2 temporary items.";
  await userEvent.click(screen.getByText("Fix"));
  expect(within(row("temp_files")).getByText("Removed 2 temporary items.")).toBeTruthy();
  expect(screen.getByText("Fix")).toBeTruthy();

  answers.check_vulnerabilities = result(check("os_version", "Pass"), check("temp_files", "Pass"));
  await userEvent.click(screen.getByText("Fix"));
  expect(within(row("temp_files")).getByText("Removed 2 temporary items.")).toBeTruthy();
  expect(screen.getByText("1 more passed")).toBeTruthy();
});

test("a check that did not run says so, and is made again", async () => {
  const { answers } = await open({ check_vulnerabilities: () => Promise.reject("out of threads") });
  expect(screen.getByRole("alert").textContent).toBe("The check did not run: out of threads");
  answers.check_vulnerabilities = result(check("os_version", "Pass"));
  await userEvent.click(screen.getByText("Check again"));
  expect(screen.getByText("1/1")).toBeTruthy();
  expect(screen.queryByRole("alert")).toBeNull();
});
