import { act, fireEvent, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import type { ConnectedDevices, DeviceHealth, MemoryTest } from "../src/core/features/deviceHealth";
import type { WebsiteVerdict } from "../src/core/features/websiteCheck";
import { platform } from "../src/core/platform";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import { useShortcuts } from "../src/frame/useShortcuts";
import DeviceHealthPage from "../src/pages/health/DeviceHealthPage";
import { notChecked, unread } from "../tools/preview/answers/deviceHealth";
import { fakeCore, later } from "./fakeCore";

const ok = { status: "ok", summary: "Fine", advice: null } as const;
const health: DeviceHealth = { ...unread, checked_at: "2025-03-07T14:30:00" };
const plugged: ConnectedDevices = {
  now: {
    checked_at: "",
    usb_drives: { ...notChecked, drives: [], usb_guard: null },
    audio: { ...notChecked, devices: [] },
    displays: { ...notChecked, displays: [] },
  },
  arrivals: [],
  watching: false,
};
const onWindowsOnly: MemoryTest = {
  available: false,
  scheduled: null,
  can_schedule: false,
  message: "Windows Memory Diagnostic is on Windows only.",
};
const answers = { get_device_health: health, get_connected_devices: plugged, memory_test: onWindowsOnly };

const text = () => document.body.textContent!;
const section = (name: string) => screen.getByRole("heading", { level: 2, name }).parentElement!;

function Shown() {
  useShortcuts();
  return (
    <>
      <DeviceHealthPage />
      <ConfirmationDialog />
    </>
  );
}
async function open(more: Record<string, unknown> = {}) {
  const core = fakeCore({ ...answers, ...more });
  await act(async () => void render(<Shown />));
  return core;
}

test("a computer whose parts are not read, and no word of a console that sees them", async () => {
  const core = await open();
  expect(text()).toContain(
    "Checked 07-Mar-2025, 2:30 pm. This computer did not say everything: what it did not say is marked Not available.",
  );
  expect(within(section("Memory")).getByText(onWindowsOnly.message)).toBeTruthy();
  expect(text()).not.toMatch(/Start menu|console/);
  expect(core.calls.map(({ command }) => command).sort()).toEqual(Object.keys(answers).sort());
});

test("the edition that reads no part leads with what works, and claims nothing of the rest", async () => {
  platform.set({ os: "macos" });
  await open({ check_website: { ...verdict, place: "date_time" } });
  const names = screen.getAllByRole("heading", { level: 2 }).map((each) => each.textContent);
  expect(names.slice(0, 3)).toEqual(["Does a website show a warning?", "Keyboard", "Battery"]);
  const folded = screen.getByText(/this edition doesn't read them/).closest("details")!;
  expect(folded.open).toBe(false);
  expect(within(folded).getByText("Run health check")).toBeTruthy();
  expect(text()).not.toContain("did not say everything");
  await userEvent.type(screen.getByLabelText("The website's address"), "shop.example{Enter}");
  expect(screen.getByText("Copy this result")).toBeTruthy();
  expect(screen.queryByText("Open date and time settings")).toBeNull();
});

test("the worst part leads the page", async () => {
  const fine = { ...health, battery: { ...health.battery, ...ok }, disks: { ...health.disks, ...ok } };
  const all = {
    ...fine,
    memory: { ...health.memory, ...ok },
    network: { ...health.network, ...ok },
    camera: undefined,
  };
  const worn = { ...all, disks: { ...all.disks, status: "failing" } };
  for (const [told, sentence] of [
    [fine, "This computer did not say everything"],
    [all, "Windows reports nothing wrong in any of these."],
    [worn, "Something below needs a look"],
  ] as const) {
    fakeCore({ ...answers, get_device_health: told });
    const { unmount } = render(<DeviceHealthPage />);
    await act(async () => {});
    expect(text()).toContain(sentence);
    unmount();
  }
});

test("a check that fails leaves the last readings, and what is plugged in is asked for again when it changes", async () => {
  const slow = later<DeviceHealth>();
  const core = await open({ get_device_health: () => slow.promise });
  expect(text()).toContain("Asking this computer. This takes up to 20 seconds.");
  await act(async () => slow.resolve(health));
  core.answers.get_device_health = () => Promise.reject("No.");
  await userEvent.click(screen.getByText("Run health check"));
  expect(core.callsOf("get_device_health").map(({ args }) => args)).toEqual([
    { fresh: false },
    { fresh: true },
  ]);
  expect(screen.getByRole("alert").textContent).toBe("The health check did not run: No.");
  expect(section("Battery").textContent).toContain("Not checked on this system yet");

  await act(async () => core.emit("app://device-checked", null));
  expect(core.callsOf("get_connected_devices").length).toBe(3);
});

test("the evidence of each part", async () => {
  const disk = { name: "D", media: "SSD", bus: null, size_bytes: 0, wear_percent: 0, temperature_c: 41 };
  const camera = { name: "Front", state: "problem", problem_code: 10, status: "failing", note: "No driver" };
  await open({
    get_device_health: {
      ...health,
      battery: {
        ...health.battery,
        batteries: [
          {
            relative: true,
            design_capacity: 5000,
            full_charge_capacity: 4000,
            health_percent: 80,
            cycle_count: null,
          },
          {
            relative: false,
            design_capacity: null,
            full_charge_capacity: 4000,
            health_percent: null,
            cycle_count: 3,
          },
        ],
      },
      disks: {
        ...ok,
        counters_read: false,
        disks: [
          { ...disk, read_errors_uncorrected: null, write_errors_uncorrected: 1, status: "ok", note: "" },
        ],
      },
      memory: { ...health.memory, fatal_errors: 0, corrected_errors: 3, diagnostic: "cancelled" },
      camera: { ...ok, summary: "Windows reports a problem with Front", listed: true, cameras: [camera] },
    },
    get_connected_devices: {
      ...plugged,
      now: {
        ...plugged.now,
        usb_drives: {
          ...ok,
          summary: "Windows reads E:",
          usb_guard: false,
          drives: [
            {
              letter: "E:",
              label: null,
              file_system: "exFAT",
              size_bytes: 2048,
              free_bytes: 1024,
              needs_check: null,
            },
          ],
        },
        displays: {
          ...ok,
          displays: [
            { name: "A", status: "ok", note: "", connection: null, width: 10, height: null },
            { name: "B", status: "ok", note: "", connection: "HDMI", width: 20, height: 10, refresh_hz: 0 },
          ],
        },
      },
    },
  });
  const expected: [string, string[]][] = [
    [
      "Battery",
      [
        "Battery 1",
        "4,000 of 5,000 (in the battery's own units)",
        "This battery does not count them",
        "Battery 2",
      ],
    ],
    ["Disks", ["D · SSD · 0% of rated wear used · 41 °C · 1 uncorrected error", "only to administrators"]],
    ["Memory", ["at least 0", "at least 3", "was cancelled", onWindowsOnly.message]],
    ["Camera", ["No driver", "The camera was not turned on for this check."]],
    [
      "USB drives",
      ["exFAT · 1.0 KB free of 2.0 KB · Windows did not say whether it needs a check", "USB Guard is off"],
    ],
    ["External displays", ["HDMI · 20 × 10"]],
  ];
  for (const [name, parts] of expected)
    for (const part of parts) expect(section(name).textContent).toContain(part);
  expect(section("External displays").textContent).not.toContain("at 0 Hz");
});

test("the memory test is set after a question, and cleared without one", async () => {
  const first = later<MemoryTest>();
  const test = { available: true, scheduled: false, can_schedule: true, message: "It is set." };
  const core = await open({ memory_test: () => first.promise });
  expect(section("Memory").textContent).not.toContain("Windows Memory Diagnostic");
  await act(async () => first.resolve(test));
  await userEvent.click(screen.getByText("Test memory at next restart…"));
  await userEvent.click(screen.getByText("Not now"));
  expect(core.callsOf("memory_test").length).toBe(1);

  core.answers.memory_test = () => Promise.reject("Nobody approved it.");
  await userEvent.click(screen.getByText("Test memory at next restart…"));
  await userEvent.click(screen.getByText("Test at next restart"));
  expect(screen.getByRole("alert").textContent).toBe("Nobody approved it.");
  core.answers.memory_test = ({ schedule }: { schedule: boolean }) => ({ ...test, scheduled: schedule });
  await userEvent.click(screen.getByText("Test memory at next restart…"));
  await userEvent.click(screen.getByText("Test at next restart"));
  expect(section("Memory").textContent).toContain("It is set.");
  await userEvent.click(screen.getByText("Don't test at the next restart"));
  expect(core.callsOf("memory_test").at(-1)!.args).toEqual({ schedule: false });
});

test("where nobody can set the memory test, the way to it is told", async () => {
  await open({ memory_test: { available: true, scheduled: null, can_schedule: false, message: "" } });
  expect(section("Memory").textContent).toContain("open Windows Memory Diagnostic from the Start menu");
});

test("the keyboard test hears every key, and lets none of them do anything", async () => {
  const seen: string[] = [];
  Element.prototype.scrollIntoView = function () {
    seen.push(this.textContent!);
  };
  await open();
  await userEvent.click(screen.getByText("Test the keyboard"));
  const press = (code: string, more: KeyboardEventInit = {}) =>
    fireEvent.keyDown(document.activeElement!, { code, key: code, ...more });
  const told = () => screen.getByRole("dialog").textContent!;

  const before = location.pathname;
  expect(press("Digit2", { key: "2", ctrlKey: true }), "it is cancelled").toBe(false);
  expect(location.pathname).toBe(before);
  press("Space", { key: " " });
  expect(told()).toContain("2 of 83 keys shown registered. Last key: Space (Space).");
  expect(seen).toEqual(["2", "Space"]);
  press("MediaPlay");
  expect(told()).toContain("2 of 83 keys");
  expect(told()).toContain("Other keys registered: MediaPlay.");
  press("Numpad7", { key: "Home" });
  expect(told()).toContain("3 of 100 keys");
  expect(told()).toContain("Num Lock is off");
  await userEvent.click(screen.getByRole("switch", { name: "Number pad" }));
  press("Numpad8", { key: "8" });
  expect(told()).toContain("2 of 83 keys");
  // As WebKit names them.
  press("OSLeft", { key: "Super" });
  expect(told()).toContain("3 of 83 keys shown registered. Last key: Super (MetaLeft).");
  press("Unidentified", { key: "BrightnessUp" });
  expect(told()).toContain("BrightnessUp.");

  press("Escape");
  press("KeyA");
  press("Escape");
  press("Escape", { repeat: true });
  expect(told()).toContain("Last key: Escape");
  press("Escape");
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(document.activeElement!.textContent).toBe("Test the keyboard");
});

const verdict: WebsiteVerdict = {
  site: "shop.example",
  cause: "sign_in",
  status: "warning",
  title: "Sign in first",
  why: "The network says so.",
  steps: ["Sign in.", "Look at What's Watching."],
  facts: [["At our server", "not asked"]],
  place: "sign_in",
};

test("a website is checked once at a time, and its verdict can be copied", async () => {
  const slow = later<WebsiteVerdict>();
  const core = await open({
    check_website: () => slow.promise,
    open_for_website: () => Promise.reject("No browser."),
  });
  const field = screen.getByLabelText("The website's address");
  await userEvent.type(field, " shop.example{Enter}{Enter}");
  expect(core.callsOf("check_website").map(({ args }) => args)).toEqual([{ address: " shop.example" }]);
  expect(text()).toContain("It takes a few seconds, twenty at most.");
  await act(async () => slow.resolve(verdict));
  await userEvent.click(screen.getByText("Open the sign-in page"));
  expect(screen.getByRole("alert").textContent).toBe("No browser.");
  expect(screen.getByText("Open What's Watching").getAttribute("href")).toBe("/watching");

  let copied = "";
  vi.stubGlobal("navigator", { clipboard: { writeText: async (text: string) => void (copied = text) } });
  await act(async () => void fireEvent.click(screen.getByText("Copy this result")));
  vi.unstubAllGlobals();
  expect(screen.getByText("Copied")).toBeTruthy();
  expect(copied.replace(/, \d\d-.*/, "")).toBe(
    "Website check by Quelvane: shop.example\n\nSign in first\nThe network says so.\n\n1. Sign in.\n" +
      "2. Look at What's Watching.\n\nAt our server: not asked",
  );

  core.answers.check_website = () => Promise.reject("This is no website's address.");
  await userEvent.type(field, "{Enter}");
  expect(text()).toContain("This is no website's address.");
  expect(text()).not.toContain("Sign in first");
});
