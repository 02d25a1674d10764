import { readFileSync } from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import { fakeCore, settle } from "./fakeCore";

const script = readFileSync("public/splash.js", "utf8");
const page = readFileSync("index.html", "utf8");

/** The listeners of one test must not hear the next one's events. */
let leave: AbortController;

beforeEach(() => {
  leave?.abort();
  leave = new AbortController();
  vi.useFakeTimers();
  document.body.innerHTML = new DOMParser()
    .parseFromString(page, "text/html")
    .getElementById("splash")!.outerHTML;
  const add = window.addEventListener.bind(window);
  const listen = (type: string, listener: EventListener, capture = false) =>
    add(type, listener, { capture, signal: leave.signal });
  new Function("addEventListener", script)(listen);
});

const status = () => document.querySelector("[role=status]")!;
const buttons = () => [...document.querySelectorAll("button")].map((button) => button.textContent);

test("a slow start says so, and a stuck one offers a way out", () => {
  vi.advanceTimersByTime(14_999);
  expect(status().textContent).toBe("Starting…");
  vi.advanceTimersByTime(1);
  expect(status().textContent).toBe("This is taking longer than usual…");
  expect(buttons()).toEqual([]);
  vi.advanceTimersByTime(30_000);
  expect(status().textContent).toBe("Quelvane is taking a long time to start.");
  expect(buttons()).toEqual(["Try again", "Close"]);
});

test("a failed start says why at once, and never that it is slow", () => {
  window.__splash.fail("no disk");
  window.__splash.fail("no disk");
  vi.advanceTimersByTime(60_000);
  expect(status().textContent).toBe("Quelvane could not start: no disk");
  expect(status().className).toBe("failed");
  expect(document.querySelector<HTMLElement>(".load")!.hidden).toBe(true);
  expect(buttons()).toEqual(["Try again", "Close"]);
});

test("Try again starts the program anew, and Close closes the window", async () => {
  const core = fakeCore({ startup_restart: null, "plugin:window|close": null });
  window.__splash.fail("no disk");
  document.querySelectorAll("button").forEach((button) => button.click());
  await settle();
  expect(core.calls).toEqual([
    { command: "startup_restart" },
    { command: "plugin:window|close", args: { label: "main" } },
  ]);
});

test.each([
  [
    "a script that does not load",
    () => document.body.append(brokenBy("script")),
    "part of the app could not be loaded",
  ],
  [
    "a script that throws",
    () => window.dispatchEvent(new ErrorEvent("error", { message: "x is not a function" })),
    "x is not a function",
  ],
  [
    "a rejected promise",
    () => window.dispatchEvent(Object.assign(new Event("unhandledrejection"), { reason: new Error("gone") })),
    "gone",
  ],
  ["a picture that does not load", () => document.body.append(brokenBy("img")), null],
])("%s", async (_name, happen, why) => {
  happen();
  await settle();
  expect(status().textContent).toBe(why ? `Quelvane could not start: ${why}` : "Starting…");
});

test("errors after the splash has gone are not its business", () => {
  const splash = document.getElementById("splash")!;
  splash.remove();
  window.dispatchEvent(new ErrorEvent("error", { message: "late" }));
  vi.advanceTimersByTime(60_000);
  expect(splash.textContent).toContain("Starting…");
});

/** An element whose file fails as soon as it stands in the page. */
function brokenBy(tag: string): Element {
  const element = document.createElement(tag);
  queueMicrotask(() => element.dispatchEvent(new Event("error")));
  return element;
}
