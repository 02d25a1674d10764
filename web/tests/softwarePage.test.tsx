import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import type { App, SoftwareView, UpdateRequest } from "../src/core/features/software";
import SoftwareUpdatesPage from "../src/pages/software/SoftwareUpdatesPage";
import { tellCheckTime, tellRequest } from "../src/pages/software/sentences";
import { fakeCore } from "./fakeCore";

const NOTHING: SoftwareView = { check: null, failed: null, checking: false, updates: [] };

function app(id: string, status: App["status"], more: Partial<App> = {}): App {
  const offer = { to: "2.0", new_major: false };
  return {
    id,
    name: id,
    publisher: "P",
    installed: "1.0",
    available: null,
    status,
    for_this_user: false,
    keys: [],
    offer,
    ...more,
  };
}
const major = { to: "9.0", new_major: true };
const APPS = [
  app("Plain", "update_available"),
  app("Ignored", "security_update", { ignored: true }),
  app("Old", "end_of_life", { offer: major }),
  app("Major", "update_available", { offer: major }),
  app("Bare", "security_update", { offer: undefined }),
  app("Fine", "up_to_date", { offer: undefined }),
];
const LISTED: SoftwareView = {
  ...NOTHING,
  check: {
    checked_at: new Date().toISOString(),
    winget: "1.9",
    apps: APPS,
    store_apps: 2,
    unavailable: null,
  },
};

const text = () => document.body.textContent!;

async function open(view: SoftwareView, answers = {}) {
  const core = fakeCore({ get_software_updates: view, ...answers });
  await act(async () => void render(<SoftwareUpdatesPage />));
  return core;
}

test("before and after the first check the page says what it knows", async () => {
  const unavailable = { kind: "not_windows" } as const;
  const checked = { ...LISTED, check: { ...LISTED.check!, apps: [], store_apps: 0, unavailable } };
  await open(NOTHING, { check_software_updates: checked });
  expect(text()).toContain("No check has run yet.");
  await userEvent.click(screen.getByText("Check now"));
  expect(text()).toContain("Software updates are checked on Windows only.Checked just now.");
  expect(screen.getAllByRole("button")).toHaveLength(1);
});

test("each program offers what can be done about it", async () => {
  await open(LISTED);
  expect(text()).toContain("1 app has a security update");
  expect(text()).toContain("2 apps can be updated. 1 ignored. Checked just now.");
  expect(screen.getByText("Update all (1)")).toBeTruthy();
  await userEvent.click(screen.getByText(/^Ignored/));
  const buttons = Object.fromEntries(
    APPS.map(({ name }) => {
      const row = screen
        .queryByText(name, { selector: ".name, strong" })
        ?.closest<HTMLElement>("[role=listitem]");
      return [
        name,
        row
          ? within(row)
              .queryAllByRole("button")
              .map((each) => each.textContent)
          : null,
      ];
    }),
  );
  expect(buttons).toEqual({
    Plain: ["Update", "Ignore"],
    Ignored: ["Stop ignoring"],
    Old: ["Update", "Ignore"],
    Major: ["Ignore"],
    Bare: [],
    Fine: null,
  });
  expect(text()).toContain("Update it from the app itself or from its publisher's website.");
});

test("a program that must be closed first is asked about once, and a refusal is told", async () => {
  const request: UpdateRequest = {
    package: "plain",
    for_this_user: false,
    name: "Plain",
    from: "1.0",
    to: "2.0",
    state: "waiting_to_close",
    attempts: 0,
    at: "",
    last: { kind: "needs_close", programs: ["plain.exe"] },
  };
  const waiting = { ...LISTED, updates: [request] };
  const core = await open(waiting, { update_software: waiting });
  expect(screen.queryByRole("dialog")).toBeNull();
  await userEvent.click(screen.getByText("Update now"));
  expect(screen.getByRole("dialog").textContent).toContain("Plain · open: plain.exe");
  await userEvent.click(screen.getByText("Later"));
  await act(async () => core.emit("software-checked", null));
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(core.callsOf("update_software")[0]!.args).toEqual({ package: "Plain", forThisUser: false });

  await userEvent.click(screen.getByText("Cancel"));
  expect(screen.getByRole("alert").textContent).toBe("cancel_software_update is not there");
  await act(async () => core.emit("software-updates-changed", null));
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a check that failed since is told beside the older list", async () => {
  const unavailable = { kind: "failed", message: "no answer" } as const;
  await open({ ...LISTED, failed: { ...LISTED.check!, checked_at: "2025-03-07 08:02", unavailable } });
  expect(text()).toContain(
    "The check at 07-Mar-2025, 8:02 am did not finish: winget did not answer: no answer. The list below is from before it.",
  );
});

test.each([
  [-5, "Checked just now"],
  [1, "Checked 1 minute ago"],
  [59, "Checked 59 minutes ago"],
  [60, "Checked 1 hour ago"],
  [1439, "Checked 23 hours ago"],
  [1440, "Checked 07-Mar-2025, 8:02 am"],
])("%d minutes later the check reads %j", (minutes, told) => {
  const at = "2025-03-07T08:02:00";
  expect(tellCheckTime(at, Date.parse(at) + minutes * 60_000)).toBe(told);
});

test.each<[Partial<UpdateRequest>, string]>([
  [{ state: "retry_later" }, "It didn't update. It will be tried again later."],
  [
    {
      state: "gave_up",
      attempts: 3,
      last: { kind: "failed", reason: "busy", message: "Busy.", retry: true },
    },
    "Busy. Tried 3 times.",
  ],
  [{ state: "refused" }, "It was not updated."],
  [
    { state: "updated", last: { kind: "updated", from: null, to: "2.0", restart: true } },
    "Updated to 2.0. Restart the computer to finish.",
  ],
  [{ state: "updated", last: { kind: "already_current", version: null } }, "Already up to date."],
])("a request %j reads %j", (request, told) => {
  expect(tellRequest({ last: null, ...request } as UpdateRequest)).toBe(told);
});
