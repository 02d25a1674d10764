import { cleanup, configure } from "@testing-library/react";
import { afterEach, beforeEach, vi } from "vitest";
import { cloudService } from "../src/core/cloudService";
import { platform } from "../src/core/platform";
import { fakeCore } from "./fakeCore";

configure({ asyncUtilTimeout: 30_000 }); // a busy computer needs more than the usual second

beforeEach(() => {
  fakeCore();
  platform.set({ os: "windows" });
  cloudService.set({ exists: true });
  // jsdom has none: the system prefers no theme here, and the window is wide.
  window.matchMedia = vi.fn(
    (query: string) => Object.assign(new EventTarget(), { matches: false, media: query }) as MediaQueryList,
  );
  // Nor does it lay anything out: no part of a list comes into sight, and nothing scrolls.
  Element.prototype.scrollIntoView = () => {};
  window.IntersectionObserver = class {
    observe() {}
    disconnect() {}
  } as unknown as typeof IntersectionObserver;
  window.ResizeObserver = class {
    observe() {}
    unobserve() {}
  } as unknown as typeof ResizeObserver;
});

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});
