import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import type { FleetStatus, Invitation } from "../src/core/features/fleet";
import { InvitationDialog } from "../src/frame/InvitationDialog";
import { TitleBar } from "../src/frame/TitleBar";
import { WatchingNotice } from "../src/frame/WatchingNotice";
import { Organisation } from "../src/pages/settings/Organisation";
import { account } from "../src/stores/account";
import { fleet, membership } from "../src/stores/fleet";
import { fakeCore, later } from "./fakeCore";

const stranger: FleetStatus = {
  enrolled: false,
  organization: null,
  last_report_at: null,
  last_error: null,
  shared: ["Its name"],
  programs_shared: null,
  own: false,
  watching_told: null,
};
const member = { ...stranger, enrolled: true, organization: "Acme", programs_shared: true };
const invitation: Invitation = { organization: "Acme", own: false, prompt: true, declined: false };
const user = { user_id: "7", name: "Rosa", email: "", avatar: "", provider: "email", ends_with_program: false };

beforeEach(() => {
  fleet.set({ value: null, error: null, refused: null });
  membership.set({ busy: null, invitation: null });
  account.set({ user: null, isAuthenticated: false });
});

const open = (element: React.ReactNode) => act(async () => void render(element));
const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });

test("a typed key joins, shows what is shared before, and stays when it was refused", async () => {
  const core = fakeCore({ fleet_status: stranger, fleet_invitation: null });
  await open(<Organisation />);
  const field = screen.getByLabelText<HTMLInputElement>("Enrollment key");
  await userEvent.type(field, "  ");
  expect(button("Join").disabled).toBe(true);
  expect(document.querySelector("details")!.open).toBe(false);

  await userEvent.type(field, "key ");
  expect(document.querySelector("details")!.open).toBe(true);
  await userEvent.click(button("Join"));
  expect(screen.getByRole("alert").textContent).toBe("fleet_enroll is not there");
  expect(field.value).toBe("  key ");

  const joining = later();
  core.answers.fleet_enroll = () => joining.promise;
  await userEvent.click(button("Join"));
  expect(button("Joining…").disabled).toBe(true);
  expect(core.callsOf("fleet_enroll").at(-1)!.args).toEqual({ enrollmentKey: "key" });
  core.answers.fleet_status = member;
  await act(async () => joining.resolve(member));
  expect(screen.getByText("Managed by Acme")).toBeTruthy();
  expect(screen.getByText(/Sending the first report… · reports every 5 minutes/)).toBeTruthy();
});

test("what was refused on an earlier visit is not told again", async () => {
  fakeCore({ fleet_status: stranger, fleet_invitation: null });
  fleet.set({ value: stranger, refused: "That key is not known." });
  await open(<Organisation />);
  expect(screen.queryByRole("alert")).toBeNull();
});

test("what came of a report that was asked for shows at once", async () => {
  vi.useFakeTimers();
  const { answers } = fakeCore({
    fleet_status: { ...member, last_report_at: new Date().toISOString() },
    fleet_invitation: null,
    fleet_report_now: null,
  });
  await open(<Organisation />);
  await act(async () => button("Report now").click());
  expect(button("Reporting…").disabled).toBe(true);
  answers.fleet_status = { ...member, last_error: "Last report failed: Not today." };
  await act(() => vi.advanceTimersByTimeAsync(1000));
  screen.getByText("Last report failed: Not today.");
  expect(button("Report now").disabled).toBe(false);
});

test("leaving asks first, says why it failed, and shows what the console could not be told", async () => {
  const core = fakeCore({ fleet_status: member, fleet_invitation: null });
  await open(<Organisation />);
  await userEvent.click(button("Leave organisation"));
  expect(document.activeElement).toBe(button("Cancel"));
  await userEvent.click(button("Stop sharing and leave"));
  expect(screen.getByRole("alertdialog").textContent).toContain("fleet_leave is not there");

  // Not before: the page asks for the status now and then.
  core.answers.fleet_leave = () => (core.answers.fleet_status = { ...stranger, last_error: "Not told." });
  core.answers.fleet_invitation = invitation;
  await userEvent.click(button("Stop sharing and leave"));
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(screen.getByText("Not told.")).toBeTruthy();
  expect(button("Join Acme")).toBeTruthy();
  expect(membership.get().invitation!.prompt).toBe(false);
});

test("an invitation asks only who is signed in, no member, and has not declined", async () => {
  const core = fakeCore({ fleet_status: stranger, fleet_invitation: invitation });
  await open(<InvitationDialog />);
  expect(core.calls).toEqual([]);
  fleet.set({ refused: "No organisation has this key." });
  await act(async () => account.set({ user, isAuthenticated: true }));
  expect(screen.getByRole("dialog").textContent).toContain("Acme invited you");
  expect(screen.queryByText("No organisation has this key.")).toBeNull();
  await userEvent.click(button("Join Acme"));
  expect(screen.getByRole("dialog").textContent).toContain("fleet_join_invitation is not there");
  for (const [status, held] of [
    [member, invitation],
    [stranger, { ...invitation, prompt: false }],
    [stranger, null],
  ] as const) {
    act(() => (fleet.set({ value: status }), membership.set({ invitation: held })));
    expect(screen.queryByRole("dialog")).toBeNull();
  }
  act(() => membership.set({ invitation }));
  await userEvent.click(button("Not on this computer"));
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(core.callsOf("fleet_decline_invitation")[0]!.args).toEqual({ organization: "Acme" });

  // Settings still offers it.
  core.answers.fleet_invitation = { ...invitation, declined: true };
  await open(<Organisation />);
  core.answers.fleet_join_invitation = () => (core.answers.fleet_status = member);
  await userEvent.click(button("Join Acme"));
  expect(membership.get().invitation).toBeNull();
});

test("the invitation waits for the status, ten times at most", async () => {
  vi.useFakeTimers();
  const core = fakeCore({ fleet_invitation: invitation });
  account.set({ user, isAuthenticated: true });
  await open(<InvitationDialog />);
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(core.callsOf("fleet_status")).toHaveLength(10);
  expect(screen.queryByRole("dialog")).toBeNull();
  vi.useRealTimers();
});

test("an invitation of the account before is not shown to the next", async () => {
  const first = later<Invitation | null>();
  const core = fakeCore({ fleet_invitation: () => first.promise });
  const looking = membership.look();
  core.answers.fleet_invitation = null;
  await membership.look();
  first.resolve(invitation);
  await looking;
  expect(membership.get().invitation).toBeNull();
});

test("the title bar says whose computer this is", async () => {
  fakeCore();
  await open(<TitleBar />);
  expect(document.querySelector(".membership")).toBeNull();
  for (const [status, text] of [
    [member, "Managed by Acme"],
    [{ ...member, organization: null }, "Managed by your organisation"],
    [{ ...member, own: true }, "In Acme"],
    [{ ...member, own: true, organization: null }, "In your workspace"],
  ] as const) {
    act(() => fleet.set({ value: status }));
    expect(document.querySelector(".membership")!.textContent).toBe(text);
  }
});

test("that the console sees What's Watching is told until its person pressed OK", async () => {
  const core = fakeCore({ fleet_watching_told: null, fleet_status: { ...member, watching_told: true } });
  await open(<WatchingNotice />);
  act(() => fleet.set({ value: { ...member, watching_told: false } }));
  expect(screen.getByRole("dialog").textContent).toContain("Acme now sees What's Watching");
  await userEvent.click(button("OK"));
  expect(core.callsOf("fleet_watching_told")).toHaveLength(1);
  expect(screen.queryByRole("dialog")).toBeNull();
});
