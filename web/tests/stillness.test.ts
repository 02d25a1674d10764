import { expect, test, vi } from "vitest";
import { stillness, watchStillness } from "../src/core/stillness";
import { fakeCore } from "./fakeCore";

test("the window is still without the focus, out of sight, or after a minute without input", () => {
  vi.useFakeTimers();
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  const core = fakeCore();
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(false);
  const state = () => {
    const { away, still } = stillness.get();
    expect(document.documentElement.hasAttribute("data-away")).toBe(away);
    expect(document.documentElement.hasAttribute("data-still")).toBe(still);
    return away ? "away" : still ? "still" : "lively";
  };

  watchStillness();
  expect(state()).toBe("lively");

  vi.advanceTimersByTime(59_000);
  window.dispatchEvent(new Event("pointermove"));
  vi.advanceTimersByTime(59_000);
  expect(state()).toBe("lively");
  vi.advanceTimersByTime(1000);
  expect(state()).toBe("still");
  window.dispatchEvent(new Event("keydown"));
  expect(state()).toBe("lively");

  core.emit("window://focus", false);
  expect(state()).toBe("away");
  window.dispatchEvent(new Event("pointermove"));
  expect(state()).toBe("away");
  window.dispatchEvent(new Event("focus"));
  expect(state()).toBe("lively");

  hidden.mockReturnValue(true);
  document.dispatchEvent(new Event("visibilitychange"));
  expect(state()).toBe("away");
});
