import { act, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { FleetStatus } from "../src/core/features/fleet";
import type { Leftover, Removal, RemovedItem, Watcher, WatchReport } from "../src/core/features/watching";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import WatchingPage from "../src/pages/watching/WatchingPage";
import { fleet } from "../src/stores/fleet";
import { fakeCore, later } from "./fakeCore";

const HERE: Removal = { by: "here" };
const watcher = (id: string, some: Partial<Watcher> = {}): Watcher => ({
  id,
  area: "traffic",
  verdict: "not_safe",
  title: `Title of ${id}`,
  detail: "",
  can: "",
  why: "",
  known: false,
  removal: HERE,
  ...some,
});
const leftover = (id: string, some: Partial<Leftover> = {}): Leftover => ({
  id,
  kind: "startup",
  title: `Title of ${id}`,
  detail: "",
  effect: "",
  scope: "user",
  removal: HERE,
  ...some,
});
const gone = (id: string, some: Partial<RemovedItem> = {}): RemovedItem => ({
  id,
  kind: "proxy",
  title: `Title of ${id}`,
  detail: "",
  removed_at: "2025-03-07T14:29:00",
  undo: HERE,
  ...some,
});
const report = (watchers: Watcher[], leftovers: Leftover[] = []): WatchReport => ({
  checked_at: "2025-03-07T14:30:00",
  watchers,
  leftovers,
  not_read: [],
  supported: true,
});

const text = () => document.body.textContent;
const press = (name: string, at = 0) =>
  act(async () => void fireEvent.click(screen.getAllByRole("button", { name })[at]!));
const open = () =>
  act(
    async () =>
      void render(
        <>
          <WatchingPage />
          <ConfirmationDialog />
        </>,
      ),
  );

afterEach(() => fleet.set({ value: null }));

test("elsewhere than on Windows it shows a sentence, and what was removed", async () => {
  fakeCore({
    look_at_watchers: { ...report([watcher("this-app", { verdict: "safe" })]), supported: false },
    removed_leftovers: [gone("a", { watching: true }), gone("b", { kind: "certificate" })],
    undo_leftover_removal: () => {
      throw "Not here.";
    },
  });
  await open();
  expect(text()).toContain("These are Windows' settings: this check is for Windows.");
  expect(text()).not.toContain("this-app");
  expect(text()).toContain("Removed from here (2)");
  expect(text()).toContain("Removed 07-Mar-2025, 2:29 pm, while it could still watch this computer.");
  await press("Undo");
  expect(screen.getByRole("alert").textContent).toBe("Not put back: Not here.");
});

test("what was removed twice is listed twice, and once when one is back", async () => {
  const removed = [gone("a"), gone("b"), gone("a", { removed_at: "2025-03-01T09:00:00" })];
  fakeCore({
    look_at_watchers: { ...report([]), supported: false },
    removed_leftovers: () => [...removed],
    undo_leftover_removal: () => removed.shift(),
  });
  await open();
  expect(screen.getAllByRole("button", { name: "Undo" })).toHaveLength(3);
  await press("Undo");
  expect(screen.getAllByRole("button", { name: "Undo" })).toHaveLength(2);
});

test("what is found stands in its area with what can be done", async () => {
  fakeCore({
    look_at_watchers: report(
      [
        watcher("cert:1", { area: "certificates" }),
        watcher("policy", { removal: { by: "no", why: "Ask them." } }),
        watcher("x", { verdict: "check", removal: undefined }),
        watcher("this-app", { area: "this_app", verdict: "safe", removal: undefined }),
        watcher("friend", { known: true }),
      ],
      [leftover("one")],
    ),
    removed_leftovers: null,
  });
  await open();
  expect(screen.getByRole("heading", { level: 1 }).textContent).toBe(
    "What's Watching 2 not so safe, 1 to check",
  );
  expect(text()).toContain("1 safe, 1 left behind. Checked 07-Mar-2025, 2:30 pm.");
  expect(text()).toContain("Web traffic (2)");
  expect(text()).toContain(
    "Undo, below, puts it back (this computer asks again). Remove it before the proxy",
  );
  expect(text()).toContain("Ask them.");
  expect(screen.queryByRole("button", { name: /^Remove all/ })).toBeNull();
  expect(screen.getAllByRole("button", { name: "I know this one" })).toHaveLength(3);
  expect(text()).toContain("Known to you (1)");
  expect(text()).not.toContain("Title of friend");
});

test("a mark that can't be saved is taken back, and the page says what failed", async () => {
  const stored = later<null>();
  const core = fakeCore({
    look_at_watchers: report([watcher("x")]),
    removed_leftovers: [],
    set_watcher_known: () => stored.promise,
  });
  await open();
  await press("I know this one");
  expect(text()).toContain("0 not so safe");
  expect(core.callsOf("set_watcher_known")[0]!.args).toEqual({ id: "x", knownNow: true });
  await act(async () => stored.reject("Database error: full"));
  expect(text()).toContain("1 not so safe");
  expect(screen.getByRole("alert").textContent).toBe(
    "Title of x could not be marked as known: Database error: full",
  );
});

test("a removal says what went and what stayed", async () => {
  const core = fakeCore({
    look_at_watchers: report([watcher("a"), watcher("b"), watcher("c", { removal: { by: "admin" } })]),
    removed_leftovers: [],
    remove_watchers: { removed: [gone("a"), gone("b")], not_removed: [{ id: "c", why: "It changed." }] },
  });
  await open();
  await press("Remove all not so safe (3)");
  expect(screen.getByRole("alertdialog").textContent).toContain("an administrator once");
  await press("Remove all");
  expect(core.callsOf("remove_watchers")[0]!.args).toEqual({ ids: ["a", "b", "c"] });
  expect(screen.getByRole("status").textContent).toBe(
    "Removed 2. Undo, below, puts each back. 1 not removed:Title of c: It changed.",
  );
  expect(core.callsOf("look_at_watchers")).toHaveLength(2);

  delete core.answers.remove_watchers;
  await press("Remove");
  expect(screen.getByRole("status").textContent).toBe(
    "Nothing was removed:Title of a: remove_watchers is not there",
  );
});

test("more than the core takes at once go in parts, and none is lost", async () => {
  const many = Array.from({ length: 120 }, (_, at) => leftover(`l${at}`));
  let calls = 0;
  const core = fakeCore({
    look_at_watchers: report([], many),
    removed_leftovers: [],
    remove_leftovers: ({ ids }: { ids: string[] }) => {
      if (++calls === 3) throw "Stopped.";
      return { removed: ids.map((id) => gone(id)), not_removed: [] };
    },
  });
  await open();
  await press("Remove all (120)");
  await press("Remove all");
  expect(core.callsOf("remove_leftovers").map(({ args }) => (args as { ids: string[] }).ids.length)).toEqual([
    50, 50, 20,
  ]);
  expect(screen.getByRole("status").textContent).toContain(
    "Removed 100. Undo, below, puts each back. 20 not removed:",
  );
});

test("a program is closed after a question", async () => {
  fakeCore({
    look_at_watchers: report([watcher("x", { removal: { by: "close" } })]),
    removed_leftovers: [],
    close_watcher: "It was closed.",
  });
  await open();
  await press("Close it");
  expect(screen.getByRole("alertdialog").textContent).toContain("Close Title of x?");
  await press("Close it", 1);
  expect(screen.getByRole("status").textContent).toBe("It was closed.");
});

test("the page says who else sees it", async () => {
  const member = { enrolled: true, organization: null, own: false, watching_told: false } as FleetStatus;
  const core = fakeCore({ look_at_watchers: report([]), removed_leftovers: [], fleet_status: member });
  await open();
  expect(text()).toContain("Your organisation sees this page too, except this app's own line.");
  core.answers.fleet_status = { ...member, watching_told: null };
  await act(() => fleet.fetch());
  expect(text()).toContain("Read on this computer: nothing here is sent anywhere.");
});
