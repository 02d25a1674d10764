import type { Events } from "../../src/core/call";

const handlers = new Map<string, Set<(payload: unknown) => void>>();

export function listen(event: string, handler: (payload: unknown) => void) {
  const heard = handlers.get(event) ?? new Set();
  handlers.set(event, heard.add(handler));
  return () => void heard.delete(handler);
}

/** Tells the page an event, as the core would while a command runs. */
export function tell<Name extends keyof Events>(event: Name, payload: Events[Name]) {
  handlers.get(event)?.forEach((handler) => handler(payload));
}
