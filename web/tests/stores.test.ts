import { beforeEach, expect, test, vi } from "vitest";
import { app } from "../src/stores/app";
import { confirmation } from "../src/stores/confirmation";
import { protection } from "../src/stores/protection";
import { settings } from "../src/stores/settings";
import { fakeCore, later, PROTECTED, settle } from "./fakeCore";

const stores = [app, confirmation, protection, settings] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => stores.forEach((store, at) => store.set(fresh[at] as never)));

test("a setting shows at once and is taken back with the error when it is refused", async () => {
  const stored = later<void>();
  fakeCore({ get_settings: { notify_scans: "true" }, set_setting: () => stored.promise });
  await settings.fetch();

  const change = settings.change("notify_scans", "false");
  expect(settings.get().settings.notify_scans).toBe("false");

  stored.reject("Database error: full");
  expect(await change).toBe(false);
  expect(settings.get()).toMatchObject({
    settings: { notify_scans: "true" },
    error: "Database error: full",
    errorKey: "notify_scans",
  });
});

test("changes reach the core one after the other, and an older answer does not undo them", async () => {
  const [first, oldAnswer] = [later<void>(), later<object>()];
  const core = fakeCore({
    get_settings: () => oldAnswer.promise,
    set_setting: ({ value }: { value: string }) => (value === "dark" ? first.promise : undefined),
  });

  const fetched = settings.fetch();
  await settle();
  const changed = [settings.change("theme", "dark"), settings.change("theme", "light")];
  await settle();
  expect(core.callsOf("set_setting")).toHaveLength(1);

  core.answers.get_settings = { theme: "light" };
  oldAnswer.resolve({ theme: "system" });
  await settle();
  expect(settings.get().settings.theme).toBe("light");

  first.resolve();
  await Promise.all([fetched, ...changed]);
  expect(core.callsOf("set_setting").map(({ args }) => args)).toEqual([
    { key: "theme", value: "dark" },
    { key: "theme", value: "light" },
  ]);
  expect(settings.get().settings.theme).toBe("light");
});

test("gaming mode that could not be stored shows as the core has it", async () => {
  fakeCore({
    get_gaming_mode: true,
    set_gaming_mode: () => {
      throw "Database error: full";
    },
  });
  await settings.setGamingMode(true);
  expect(settings.get()).toMatchObject({
    gamingMode: true,
    error: "Database error: full",
    errorKey: "gaming_mode",
  });
});

test("start at login goes back when it cannot be changed", async () => {
  fakeCore({ get_autostart_enabled: true });
  await settings.fetchAutostart();
  await settings.setAutostart(false);
  expect(settings.get()).toMatchObject({
    autostart: true,
    autostartError: "set_autostart_enabled is not there",
  });
});

test("asking for a steady protection status changes nothing", async () => {
  fakeCore({ get_protection_status: () => structuredClone(PROTECTED) });
  await protection.fetch();
  expect(protection.get()).toMatchObject({ overallStatus: "protected", loaded: true, knownThreats: null });
  expect(protection.get().modules.map(({ id }) => id)).toEqual(["realtime", "usb-guard"]);
  expect(protection.get().unavailableModules).toEqual([{ id: "webcam", name: "Webcam Alert" }]);

  const heard = vi.fn();
  const leave = protection.subscribe(heard);
  await protection.fetch();
  leave();
  expect(heard).not.toHaveBeenCalled();
});

test("a failed question keeps the last protection status", async () => {
  fakeCore({ get_protection_status: PROTECTED });
  await protection.fetch();
  fakeCore();
  await protection.fetch();
  expect(protection.get()).toMatchObject({ securityScore: 100, error: "get_protection_status is not there" });
});

test("turning protection off asks first; turning it on does not", async () => {
  const core = fakeCore({ get_protection_status: PROTECTED, toggle_protection_module: PROTECTED });
  await protection.fetch();

  const kept = protection.toggleModule("realtime");
  expect(confirmation.get().question).toMatchObject({
    title: "Turn off Real-Time Protection?",
    tone: "danger",
  });
  confirmation.answer(false);
  await kept;
  expect(core.callsOf("toggle_protection_module")).toEqual([]);

  await protection.toggleModule("usb-guard");
  expect(core.callsOf("toggle_protection_module")).toEqual([
    { command: "toggle_protection_module", args: { moduleId: "usb-guard", enabled: true } },
  ]);
});

test("a module that could not be turned off is on again, and says why until the next change", async () => {
  const answer = later<void>();
  const core = fakeCore({ get_protection_status: PROTECTED, toggle_protection_module: () => answer.promise });
  await protection.fetch();

  const toggled = protection.toggleModule("realtime");
  confirmation.answer(true);
  await settle();
  expect(protection.get().modules[0]).toMatchObject({ enabled: false, status: "inactive" });

  answer.reject("The service refused.");
  await toggled;
  await protection.fetch();
  expect(protection.get().modules[0]).toMatchObject({ enabled: true, status: "active" });
  expect(protection.get().error).toBe("The service refused.");

  core.answers.toggle_protection_module = PROTECTED;
  await protection.toggleModule("usb-guard");
  expect(protection.get().error).toBeNull();
});

test("a new question answers the open one with no", async () => {
  const first = confirmation.ask({ title: "First?", confirm: "Yes" });
  const second = confirmation.ask({ title: "Second?", confirm: "Yes" });
  expect(await first).toBe(false);
  confirmation.answer(true);
  expect(await second).toBe(true);
  expect(confirmation.get().question).toBeNull();
});

test("the app keeps the newest 100 notifications and a minute of the processor's use", async () => {
  for (let at = 0; at < 101; at++) app.addNotification({ title: "", body: "", at });
  expect(app.get().notifications).toHaveLength(100);
  expect(app.get().notifications[0]!.at).toBe(100);

  vi.useFakeTimers();
  fakeCore({ get_system_health: { cpu_usage: 12 } });
  for (let minute = 0; minute < 3; minute++) {
    await app.fetchHealth();
    vi.advanceTimersByTime(40_000);
  }
  expect(app.get().cpuHistory).toHaveLength(2);
});

test("the system theme follows what the system prefers", () => {
  vi.mocked(window.matchMedia).mockReturnValue({ matches: true } as MediaQueryList);
  app.setTheme("dark");
  app.setTheme("system");
  expect(document.documentElement.className).toBe("light");
  expect(app.get().theme).toBe("system");
});
