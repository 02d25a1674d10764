import type { ProtectionStatus } from "../src/core/features/protection";

/** What a command answers: a value, or what a function gives for its arguments. It fails with what it throws. */
type Answer = unknown | ((args: Record<string, unknown>) => unknown);

/** Puts a core in place that knows only `answers`; every other command fails. */
export function fakeCore(answers: Record<string, Answer> = {}) {
  const calls: { command: string; args?: object }[] = [];
  const handlers = new Map<string, Set<(payload: unknown) => void>>();

  window.core = {
    async invoke(command, args) {
      calls.push(args ? { command, args } : { command });
      if (!(command in answers)) throw `${command} is not there`;
      const answer = answers[command];
      return typeof answer === "function" ? answer(args) : answer;
    },
    listen(event, handler) {
      const all = handlers.get(event) ?? new Set();
      handlers.set(event, all.add(handler));
      return () => all.delete(handler);
    },
  };

  return {
    answers,
    calls,
    callsOf: (command: string) => calls.filter((call) => call.command === command),
    emit: (event: string, payload: unknown) => handlers.get(event)?.forEach((handler) => handler(payload)),
  };
}

export const PROTECTED = {
  overall_status: "protected",
  security_score: 100,
  unresolved_threats: 0,
  findings: {
    total: 0,
    quarantined: 0,
    needs_action: 0,
    marked_safe: 0,
    restored: 0,
    gone: 0,
    cleared: 0,
    blocked_by_windows: 0,
  },
  real_time_protection: true,
  definition_version: "1",
  last_definition_update: "",
  modules: [
    { id: "realtime", name: "Real-Time Protection", enabled: true, status: "active" },
    { id: "usb-guard", name: "USB Guard", enabled: false, status: "inactive" },
    { id: "webcam", name: "Webcam Alert", enabled: false, status: "unavailable" },
  ],
} satisfies ProtectionStatus;

/** Lets everything that waits on answered promises go on. */
export async function settle() {
  for (let turn = 0; turn < 20; turn++) await Promise.resolve();
}

/** An answer that the test gives later. */
export function later<Value>() {
  let resolve!: (value: Value) => void;
  let reject!: (error: unknown) => void;
  const promise = new Promise<Value>((yes, no) => ([resolve, reject] = [yes, no]));
  return { promise, resolve, reject };
}
