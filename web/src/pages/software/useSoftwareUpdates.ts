import { useEffect, useMemo } from "react";
import { errorText, invoke, listen } from "../../core/call";
import type { App, SoftwareView, UpdateRequest } from "../../core/features/software";
import { createStore, useStore, type Store } from "../../core/store";
import { keyOf, mayUpdate } from "./apps";

export interface SoftwareState {
  view: SoftwareView | null;
  /** Why the last command failed, until the next view comes. */
  error: string | null;
  checking: boolean;
  /** What a command is about that runs: a program's key, or ALL. */
  busy: string | null;
  /** Requests whose programs must be closed first, while people are asked to. */
  toClose: UpdateRequest[];
}

export const ALL = "all";

const initial: SoftwareState = { view: null, error: null, checking: false, busy: null, toClose: [] };

export type SoftwareActions = ReturnType<typeof makeActions>;

/** The page's state lives as long as the page is shown. */
export function useSoftwareUpdates(): [SoftwareState, SoftwareActions] {
  const store = useMemo(() => createStore(initial, makeActions), []);
  useEffect(() => store.follow(), [store]);
  return [useStore(store, (state) => state), store];
}

function makeActions({ get, set }: Store<SoftwareState>) {
  /** The programs whose update was asked for here: only they ask to be closed. */
  const asked = new Set<string>();
  let isShown = true;

  function show(view: SoftwareView) {
    if (!isShown) return;
    const toClose = view.updates.filter(
      (request) => request.state === "waiting_to_close" && asked.delete(keyOf(request)),
    );
    set({ view, error: null, ...(toClose.length > 0 && { toClose }) });
  }

  async function ask(question: Promise<SoftwareView>) {
    try {
      show(await question);
    } catch (error) {
      if (isShown) set({ error: errorText(error) });
    }
  }

  async function run(busy: string, command: () => Promise<SoftwareView>) {
    set({ busy });
    await ask(command());
    set({ busy: null });
  }

  const named = ({ id, for_this_user }: App) => ({ package: id, forThisUser: for_this_user });

  async function update(args: { package: string; forThisUser: boolean }) {
    const key = keyOf({ package: args.package, for_this_user: args.forThisUser });
    asked.add(key);
    await run(key, () => invoke("update_software", args));
  }

  return {
    /** Begins to show how things stand; the returned function ends it. */
    follow() {
      isShown = true;
      const fetch = () => void ask(invoke("get_software_updates"));
      fetch();
      const stops = [listen("software-checked", fetch), listen("software-updates-changed", fetch)];
      return () => {
        isShown = false;
        for (const stop of stops) stop();
      };
    },
    async check() {
      set({ checking: true });
      await ask(invoke("check_software_updates"));
      set({ checking: false });
    },
    update: (app: App) => update(named(app)),
    updateAll() {
      for (const app of get().view?.check?.apps ?? []) if (mayUpdate(app, true)) asked.add(keyOf(app));
      return run(ALL, () => invoke("update_all_software"));
    },
    ignore: (app: App, ignore: boolean) =>
      run(keyOf(app), () => invoke("ignore_software_update", { ...named(app), ignore })),
    cancel: (app: App) => run(keyOf(app), () => invoke("cancel_software_update", named(app))),
    closeLater: () => set({ toClose: [] }),
    async closedNow() {
      const { toClose } = get();
      set({ toClose: [] });
      for (const each of toClose) await update({ package: each.package, forThisUser: each.for_this_user });
    },
  };
}
