import { cleanup } from "@testing-library/react";
import { afterEach, beforeEach, vi } from "vitest";
import { fakeCore } from "./fakeCore";

beforeEach(() => {
  fakeCore();
  // jsdom has none; these pages only ask whether the system prefers the light theme.
  window.matchMedia = vi.fn((query: string) => ({ matches: false, media: query }) as MediaQueryList);
});

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});
