import { act } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { askFirst } from "../src/firstQuestions";
import { start } from "../src/start";
import { app } from "../src/stores/app";
import { fakeCore, PROTECTED } from "./fakeCore";

const fail = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  fail.mockClear();
  window.__splash = { fail };
  document.documentElement.className = "";
  document.body.innerHTML = `<div id="splash"></div><div id="root"></div>`;
});

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const drawn = () => document.querySelector("#root .window") !== null;
const splash = () => document.getElementById("splash");

test("asks until the services run, then puts the window in the splash's place", async () => {
  const replies = [
    () => {
      throw "not yet";
    },
    () => ({ ready: false, failed: null }),
    () => ({ ready: true, failed: null }),
  ];
  const core = fakeCore({
    startup_status: () => replies.shift()!(),
    get_settings: () => {
      if (replies.length > 0) throw "the store is not open yet";
      return { theme: "light" };
    },
    get_protection_status: PROTECTED,
    platform_info: { os: "macos", arch: "x86_64" },
  });

  void start(askFirst());
  await pass(199);
  expect(core.callsOf("startup_status")).toHaveLength(2);
  expect(drawn()).toBe(false);

  await pass(150);
  expect(drawn()).toBe(true);
  expect(core.callsOf("startup_status")).toHaveLength(3);
  expect(document.documentElement.className).toBe("light");
  expect(app.get().theme).toBe("light");
  expect(splash()!.className).toBe("hide");

  await pass(400);
  expect(splash()).toBeNull();
});

test("a splash that has not appeared yet is gone at once", async () => {
  splash()!.style.visibility = "hidden";
  fakeCore({ startup_status: { ready: true, failed: null }, get_protection_status: PROTECTED });
  void start(askFirst());
  await pass(100);
  expect(drawn()).toBe(true);
  expect(splash()).toBeNull();
});

test("a failed start is told on the splash, and nothing is drawn", async () => {
  const core = fakeCore({ startup_status: { ready: false, failed: "the local store could not be opened." } });
  void start(askFirst());
  await pass(10_000);
  expect(fail).toHaveBeenCalledExactlyOnceWith("the local store could not be opened.");
  expect(core.callsOf("startup_status")).toHaveLength(1);
  expect(drawn()).toBe(false);
});

test("settings that do not come hold the window up for three seconds at most", async () => {
  fakeCore({ startup_status: { ready: true, failed: null }, get_settings: () => new Promise(() => {}) });
  void start(askFirst());
  await pass(2990);
  expect(drawn()).toBe(false);
  await pass(20);
  expect(drawn()).toBe(true);
});
