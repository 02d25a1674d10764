import { errorText, invoke } from "../core/call";
import type { FindingSummary } from "../core/features/findings";
import type { ModuleStatus, OverallStatus, ProtectionStatus } from "../core/features/protection";
import { createStore } from "../core/store";
import { Changes } from "./changes";
import { confirmation } from "./confirmation";

export interface ProtectionState {
  overallStatus: OverallStatus;
  securityScore: number;
  unresolvedThreats: number;
  findings: FindingSummary | null;
  /** The modules that work on this system. */
  modules: ModuleStatus[];
  unavailableModules: { id: string; name: string }[];
  blockedFolders: string[];
  realTimeProtection: boolean;
  runsInApp: boolean;
  lastDefinitionUpdate: string;
  definitionVersion: string;
  knownThreats: number | null;
  isLoading: boolean;
  error: string | null;
  /** What `error` is about: a module's id, or the threat database; null when the status could not be read. */
  errorOf: string | null;
  /** Whether a status has come once. */
  loaded: boolean;
}

/** What `errorOf` calls the threat database. */
export const DEFINITIONS = "definitions";

const initial: ProtectionState = {
  overallStatus: "unknown",
  securityScore: 0,
  unresolvedThreats: 0,
  findings: null,
  modules: [],
  unavailableModules: [],
  blockedFolders: [],
  realTimeProtection: false,
  runsInApp: false,
  lastDefinitionUpdate: "",
  definitionVersion: "",
  knownThreats: null,
  isLoading: false,
  error: null,
  errorOf: null,
  loaded: false,
};

function fromAnswer(answer: ProtectionStatus): Partial<ProtectionState> {
  const { findings, modules, overall_status } = answer;
  return {
    // Without the counts nobody knows whether a threat waits.
    overallStatus: findings || overall_status !== "protected" ? overall_status : "unknown",
    securityScore: answer.security_score,
    unresolvedThreats: answer.unresolved_threats ?? 0,
    findings: findings && {
      ...findings,
      alerts_to_review: findings.alerts_to_review ?? 0,
      to_check: findings.to_check ?? 0,
    },
    modules: modules.filter((module) => module.status !== "unavailable"),
    unavailableModules: modules
      .filter((module) => module.status === "unavailable")
      .map(({ id, name }) => ({ id, name })),
    blockedFolders: answer.blocked_folders ?? [],
    realTimeProtection: answer.real_time_protection,
    runsInApp: answer.runs_in_app ?? false,
    lastDefinitionUpdate: answer.last_definition_update,
    definitionVersion: answer.definition_version,
    knownThreats: answer.known_threats ?? null,
  };
}

/** How well the computer is protected. */
export const protection = createStore(initial, ({ get, set }) => {
  const changes = new Changes();

  /** Lists and records keep their identity while their contents are the same: asking every few seconds draws nothing. */
  function apply(answer: ProtectionStatus) {
    const state = get();
    const fields = Object.entries(fromAnswer(answer)) as [keyof ProtectionState, unknown][];
    const changed = fields.filter(([key, value]) => JSON.stringify(value) !== JSON.stringify(state[key]));
    set({ ...Object.fromEntries(changed), loaded: true });
  }

  async function fetch() {
    const first = !get().loaded;
    if (first) set({ isLoading: true });
    try {
      apply(await changes.ask(() => invoke("get_protection_status")));
      // What else failed stays told: the next answer comes within seconds.
      if (get().errorOf === null) set({ error: null });
    } catch (error) {
      set({ error: errorText(error), errorOf: null });
    }
    if (first) set({ isLoading: false });
  }

  /** Shows a change at once, then has it made; takes it back when the core refuses it. */
  async function change(
    id: string,
    now: Partial<ProtectionState>,
    before: Partial<ProtectionState>,
    make: () => Promise<ProtectionStatus>,
  ) {
    set({ ...now, error: null, errorOf: null });
    try {
      apply(await changes.make(make));
    } catch (error) {
      set({ ...before, error: errorText(error), errorOf: id });
    }
  }

  async function switchModule(id: string, enabled: boolean) {
    const { modules } = get();
    const status = enabled ? "active" : "inactive";
    const changed = modules.map((each) => (each.id === id ? ({ ...each, enabled, status } as const) : each));
    await change(id, { modules: changed }, { modules }, () =>
      invoke("toggle_protection_module", { moduleId: id, enabled }),
    );
  }

  async function toggleModule(id: string) {
    const module = get().modules.find((each) => each.id === id);
    if (!module) return;
    if (module.enabled && !(await mayTurnOff(module.name))) return;
    await switchModule(id, !module.enabled);
  }

  async function toggleRealTimeProtection() {
    const enabled = !get().realTimeProtection;
    if (!enabled && !(await mayTurnOff("Real-Time Protection"))) return;
    await change("realtime", { realTimeProtection: enabled }, { realTimeProtection: !enabled }, () =>
      invoke("toggle_real_time_protection", { enabled }),
    );
  }

  async function updateDefinitions() {
    set({ isLoading: true, error: null, errorOf: null });
    try {
      await invoke("update_definitions");
      await fetch();
    } catch (error) {
      set({ error: errorText(error), errorOf: DEFINITIONS });
    }
    set({ isLoading: false });
  }

  return {
    fetch,
    toggleModule,
    /** Also starts a module again that is on but does not run. */
    turnOn: (id: string) => switchModule(id, true),
    toggleRealTimeProtection,
    updateDefinitions,
  };
});

function mayTurnOff(name: string): Promise<boolean> {
  return confirmation.ask({
    title: `Turn off ${name}?`,
    body: "This computer is less protected until you turn it back on. Quelvane remembers your choice, also after a restart.",
    confirm: "Turn off",
    cancel: "Keep it on",
    tone: "danger",
  });
}
