import { beforeEach, expect, test, vi } from "vitest";
import type { PageProblem } from "../src/core/features/app";
import { fakeCore } from "./fakeCore";

let core: ReturnType<typeof fakeCore>;
let reportProblem: typeof import("../src/core/pageProblems").reportProblem;

beforeEach(async () => {
  vi.useFakeTimers();
  core = fakeCore({ report_problems: null });
  history.replaceState(null, "", "/scan");
  vi.resetModules();
  ({ reportProblem } = await import("../src/core/pageProblems"));
});

/** What each call since the last time has reported. */
function sent(): PageProblem[][] {
  vi.advanceTimersByTime(1500);
  return core.calls.splice(0).map(({ args }) => (args as { problems: PageProblem[] }).problems);
}

test("repeats become one report with their count, and count anew after it", () => {
  for (let time = 0; time < 100; time++)
    reportProblem({ kind: "script", message: " x is undefined ", detail: "at y" });
  expect(sent()).toEqual([
    [{ kind: "script", message: "x is undefined", detail: "at y", screen: "/scan", count: 100 }],
  ]);
  reportProblem({ kind: "script", message: "x is undefined" });
  expect(sent()).toMatchObject([[{ count: 1 }]]);
  expect(sent()).toEqual([]);
});

test("the kind, the message and the screen tell problems apart, fifty at most", () => {
  reportProblem({ kind: "script", message: "a" });
  reportProblem({ kind: "promise", message: "a" });
  history.replaceState(null, "", "/settings");
  reportProblem({ kind: "script", message: "a" });
  for (let more = 0; more < 60; more++) reportProblem({ kind: "script", message: `b${more}` });
  expect(sent()[0]).toHaveLength(50);
});

test.each([
  "",
  "  ",
  "ResizeObserver loop completed with undelivered notifications.",
  "Script error",
  "Script error.",
])("%j says nothing and is dropped", (message) => {
  reportProblem({ kind: "script", message });
  expect(sent()).toEqual([]);
});

test("long texts are cut, never inside a character", () => {
  reportProblem({ kind: "script", message: "m".repeat(1999) + "🛡", detail: "d".repeat(9000) });
  const problem = sent()[0]![0]!;
  expect(problem.message).toBe("m".repeat(1999) + "\uFFFD");
  expect(problem.detail).toHaveLength(8000);
});
