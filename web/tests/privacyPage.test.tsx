import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BreachStatus } from "../src/core/features/breaches";
import { showDay } from "../src/formats/dates";
import PrivacyPage from "../src/pages/privacy/PrivacyPage";
import { account } from "../src/stores/account";
import { settings } from "../src/stores/settings";
import { fakeCore, later } from "./fakeCore";

const person = (user_id: string) => ({
  user_id,
  name: user_id,
  email: `${user_id}@x.org`,
  avatar: "",
  provider: "",
  ends_with_program: false,
});
const breach = (id: string) => ({ id, date: null, domain: null, exposed: [], description: null }) as never;
const status: BreachStatus = {
  state: "checked",
  email: "anna@x.org",
  checked_at: null,
  next_check_at: null,
  can_check_now: true,
  breaches: [breach("A"), breach("B")],
  source: null,
};

const text = () => document.body.textContent;
const open = () => act(async () => void render(<PrivacyPage />));
const signIn = (id: string | null) =>
  act(async () => account.set({ user: id ? person(id) : null, checked: true }));

beforeEach(() => signIn("anna"));
afterEach(() => {
  account.set({ user: null, checked: false });
  settings.set({ settings: {} });
});

test("each state has its sentence", async () => {
  const core = fakeCore();
  const cases: [Partial<BreachStatus>, string][] = [
    [{ state: "signed_out" }, "Sign in to have Quelvane watch your email address for data breaches."],
    [{ state: "off" }, "Breach watch is not switched on yet."],
    [{ state: "no_email" }, "Your account's email address has not been verified, so it is not watched."],
    [{ state: "waiting" }, "Waiting for its first check"],
    [{ breaches: [] }, "Not found in any known data breach"],
    [
      { breaches: [breach("A")] },
      "Change your password on that site, and anywhere you used the same password.",
    ],
    [{}, "Change your password on each site, and anywhere you used the same password."],
    [{ state: "newer" }, "Updating Quelvane will show it."],
    [{ can_check_now: false }, "It will be available again soon."],
    [{ can_check_now: false, checked_at: new Date().toISOString() }, "You can check again after "],
  ];
  for (const [part, sentence] of cases) {
    core.answers.breach_watch_status = { ...status, ...part };
    const { unmount } = render(<PrivacyPage />);
    await act(async () => {});
    expect(text()).toContain(sentence);
    unmount();
  }
});

test("a late answer never shows somebody else's breaches", async () => {
  const annas = later<BreachStatus>();
  const core = fakeCore({ breach_watch_status: () => annas.promise });
  await open();
  core.answers.breach_watch_status = { ...status, breaches: [breach("Bo's")] };
  await signIn("bo");
  await act(async () => annas.resolve(status));
  expect(text()).toContain("Bo's");
  expect(text()).toContain("Found in 1 known data breach");
  await signIn(null);
  expect(text()).not.toContain("Bo's");
  expect(text()).toContain("Sign in");
});

test("a service that takes its time, and one that fails", async () => {
  vi.useFakeTimers();
  const first = later<BreachStatus>();
  const core = fakeCore({ breach_watch_status: () => first.promise });
  await open();
  expect(text()).toContain("Reading your breach watch…");
  expect(text()).not.toContain("Still waiting");
  await act(async () => vi.advanceTimersByTime(10_000));
  expect(text()).toContain("Still waiting for Quelvane's server.");
  await act(async () => first.reject("No network."));
  expect(screen.getByRole("alert").textContent).toBe("No network.");
  const second = later<BreachStatus>();
  core.answers.breach_watch_status = () => second.promise;
  await act(async () => void fireEvent.click(screen.getByText("Try again")));
  expect(text()).toContain("Reading your breach watch…");
  await act(async () => second.resolve(status));
  expect(text()).toContain("Found in 2 known data breaches");
});

test("what was said of a check goes once it has run", async () => {
  vi.useFakeTimers();
  const waiting = { ...status, state: "waiting", can_check_now: false };
  const core = fakeCore({
    breach_watch_status: status,
    breach_watch_check_now: { status: waiting, message: null },
  });
  await open();
  await act(async () => void fireEvent.click(screen.getByText("Check now")));
  core.answers.breach_watch_status = waiting;
  await act(async () => vi.advanceTimersByTime(600_000));
  expect(text()).toContain("Asked. The check runs within the hour");
  core.answers.breach_watch_status = { ...status, checked_at: "2026-01-02T10:00:00Z" };
  await act(async () => vi.advanceTimersByTime(600_000));
  expect(text()).toContain("Last checked 02-Jan-2026");
  expect(text()).not.toContain("Asked.");
});

test("ticks are kept until another breach appears", async () => {
  const core = fakeCore({ breach_watch_status: status, account_two_factor_status: true, set_setting: null });
  const ticks = () => screen.getAllByRole<HTMLInputElement>("checkbox").map(({ checked }) => checked);
  await open();
  expect(ticks()).toEqual([false, false, true]);
  expect(screen.getByRole<HTMLInputElement>("checkbox", { name: /Two-factor/ }).disabled).toBe(true);
  await userEvent.click(screen.getByRole("checkbox", { name: "A new password on each site" }));
  expect(ticks()).toEqual([true, false, true]);

  core.answers.breach_watch_status = { ...status, breaches: [breach("B")] };
  await signIn("anna");
  expect(ticks()).toEqual([true, false, true]);
  await signIn("bo");
  expect(ticks()).toEqual([false, false, true]);
  core.answers.breach_watch_status = { ...status, breaches: [breach("B"), breach("C")] };
  await signIn("anna");
  expect(ticks()).toEqual([false, false, true]);
});

test("what is said of a password goes when the field changes", async () => {
  const slow = later<{ breached: boolean; count: number }>();
  const core = fakeCore({ check_password_breach: { breached: true, count: 52256 } });
  await signIn(null);
  await open();
  const field = screen.getByLabelText("Password to check");
  await userEvent.type(field, "letmein{Enter}");
  expect(core.callsOf("check_password_breach")[0]!.args).toEqual({ passwordValue: "letmein" });
  expect(text()).toContain("times in known breaches. Stop using it, and change it everywhere you used it.");
  core.answers.check_password_breach = () => slow.promise;
  await userEvent.type(field, "2{Enter}");
  expect(text()).not.toContain("Stop using it");
  await userEvent.type(field, "3");
  await act(async () => slow.resolve({ breached: true, count: 1 }));
  expect(text()).not.toContain("Stop using it");
  delete core.answers.check_password_breach;
  await userEvent.type(field, "{Enter}");
  expect(text()).toContain("The check did not finish, so this says nothing either way: ");
});

test("a breach's day is the same everywhere", () => {
  for (const day of ["2025-01-14", "2025-01-14T00:00:00Z", "2025-01-14 23:30:00+00:00"])
    expect(showDay(day)).toBe("14-Jan-2025");
  expect(showDay("early 2025")).toBe("early 2025");
});
