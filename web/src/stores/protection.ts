import { errorText, invoke } from "../core/commands";
import type { FindingSummary, ModuleStatus, OverallStatus, ProtectionStatus } from "../core/records";
import { Changes } from "./changes";
import { confirmation } from "./confirmation";
import { createStore } from "./store";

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
  /** Whether a status has come once. */
  loaded: boolean;
}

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
  loaded: false,
};

function fromAnswer(answer: ProtectionStatus): Partial<ProtectionState> {
  const { findings, modules } = answer;
  return {
    overallStatus: answer.overall_status,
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
  /** Whether `error` is about asking for the status. Only that one goes with the next answer, a few seconds later. */
  let askingFailed = false;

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
      if (askingFailed) set({ error: null });
      askingFailed = false;
    } catch (error) {
      set({ error: errorText(error) });
      askingFailed = true;
    }
    if (first) set({ isLoading: false });
  }

  /** Shows a change at once, then has it made; takes it back when the core refuses it. */
  async function change(
    now: Partial<ProtectionState>,
    before: Partial<ProtectionState>,
    make: () => Promise<ProtectionStatus>,
  ) {
    set({ ...now, error: null });
    try {
      apply(await changes.make(make));
    } catch (error) {
      set({ ...before, error: errorText(error) });
      askingFailed = false;
    }
  }

  async function toggleModule(id: string) {
    const module = get().modules.find((each) => each.id === id);
    if (!module) return;
    const enabled = !module.enabled;
    if (!enabled && !(await mayTurnOff(module.name))) return;
    const { modules } = get();
    const changed: ModuleStatus = { ...module, enabled, status: enabled ? "active" : "inactive" };
    await change({ modules: modules.map((each) => (each.id === id ? changed : each)) }, { modules }, () =>
      invoke("toggle_protection_module", { moduleId: id, enabled }),
    );
  }

  async function toggleRealTimeProtection() {
    const enabled = !get().realTimeProtection;
    if (!enabled && !(await mayTurnOff("Real-Time Protection"))) return;
    await change({ realTimeProtection: enabled }, { realTimeProtection: !enabled }, () =>
      invoke("toggle_real_time_protection", { enabled }),
    );
  }

  async function updateDefinitions() {
    set({ isLoading: true, error: null });
    try {
      await invoke("update_definitions");
      await fetch();
    } catch (error) {
      set({ error: errorText(error) });
      askingFailed = false;
    }
    set({ isLoading: false });
  }

  return { fetch, toggleModule, toggleRealTimeProtection, updateDefinitions };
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
