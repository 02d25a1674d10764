import { cleanup, configure } from "@testing-library/react";
import { afterEach, beforeEach, vi } from "vitest";
import { fakeCore } from "./fakeCore";

configure({ asyncUtilTimeout: 30_000 }); // a busy computer needs more than the usual second

beforeEach(() => {
  fakeCore();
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
