import { useSyncExternalStore } from "react";

/** State that several parts of the window share. It lives as long as the window's page. */
export interface Store<State> {
  get(): State;
  /** Lays `part` over the state. Without a real change nobody hears of it. */
  set(part: Partial<State>): void;
  /** Calls `listener` after every change, until the returned function is called. */
  subscribe(listener: () => void): () => void;
}

/** Makes a store. `actions` are the ways to change it; they become functions of the store. */
export function createStore<State extends object, Actions extends object>(
  initial: State,
  actions: (store: Store<State>) => Actions,
): Store<State> & Actions {
  let state = initial;
  const listeners = new Set<() => void>();
  const store: Store<State> = {
    get: () => state,
    set(part) {
      const changed = (Object.keys(part) as (keyof State)[]).some((key) => !Object.is(part[key], state[key]));
      if (!changed) return;
      state = { ...state, ...part };
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  return Object.assign(store, actions(store));
}

/** Reads a store in a component, which is drawn again when the selected value changes. `select` must not build a new
 * object or list each time. */
export function useStore<State, Value>(store: Store<State>, select: (state: State) => Value): Value {
  return useSyncExternalStore(store.subscribe, () => select(store.get()));
}
