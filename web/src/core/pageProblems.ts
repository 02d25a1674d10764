import { invoke } from "./call";
import type { PageProblem } from "./features/app";

const SEND_AFTER_MS = 1500;
const MOST_KEYS = 50;
const LONGEST_MESSAGE = 2000;
const LONGEST_DETAIL = 8000;

/** Every problem of this page load by kind, message and screen. */
const known = new Map<string, PageProblem>();
const waiting = new Set<PageProblem>();

/** Tells the core of a fault of the pages. Repeats are counted and sent as one; never throws. */
export function reportProblem({
  kind,
  message,
  detail,
  ...more
}: Pick<PageProblem, "kind" | "message" | "level" | "context"> & { detail?: string }) {
  try {
    const text = cut(message.trim(), LONGEST_MESSAGE);
    if (!text || text.startsWith("ResizeObserver loop") || /^Script error\.?$/.test(text)) return;
    const screen = location.pathname || "/";
    const key = `${kind}|${text}|${screen}`;
    let problem = known.get(key);
    if (!problem) {
      if (known.size >= MOST_KEYS) return;
      problem = {
        kind,
        message: text,
        detail: detail ? cut(detail, LONGEST_DETAIL) : null,
        screen,
        count: 0,
        ...more,
      };
      known.set(key, problem);
    }
    if (!waiting.has(problem)) problem.count = 0;
    problem.count++;
    if (waiting.size === 0) setTimeout(send, SEND_AFTER_MS);
    waiting.add(problem);
  } catch {
    // A fault in here must not become one of the page.
  }
}

function send() {
  const problems = [...waiting].map((problem) => ({ ...problem }));
  waiting.clear();
  invoke("report_problems", { problems }).catch(() => {});
}

/** Cuts a text, and replaces halves of characters, which the core could not read. */
function cut(text: string, longest: number): string {
  return text.slice(0, longest).replace(/\p{Surrogate}/gu, "\uFFFD");
}

/** Reports script errors and rejected promises that nobody handles, from now on. */
export function watchPageProblems() {
  addEventListener("error", ({ message, error, filename, lineno, colno }) => {
    if (message)
      reportProblem({ kind: "script", message, detail: error?.stack ?? [filename, lineno, colno].join(":") });
  });
  addEventListener("unhandledrejection", ({ reason }) => {
    reportProblem({ kind: "promise", message: String(reason?.message ?? reason), detail: reason?.stack });
  });
}
