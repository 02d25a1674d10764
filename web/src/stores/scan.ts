import { errorText, invoke } from "../core/call";
import type { ScanProgress, ScanStatus, ScanType } from "../core/features/scans";
import { createStore } from "../core/store";
import { Changes } from "./changes";
import { foundFiles } from "./foundFiles";
import { protection } from "./protection";
import { quarantine } from "./quarantine";
import { decided, findingsOf, type Decisions, type Finding } from "./scanFindings";
import { notifyOfScan } from "./scanNotification";
import { pollScan } from "./scanPolling";

export interface ScanResult {
  scanType: ScanType | null;
  startedAt: string;
  completedAt: string;
  filesScanned: number;
  findings: Finding[];
  /** Seconds. */
  duration: number;
  cloudUnchecked: number;
  notChecked: number;
  unchanged: number;
  skippedFolders: number;
}

export interface ScanState {
  status: ScanStatus;
  scanType: ScanType | null;
  /** Percent. */
  progress: number;
  filesScanned: number;
  currentFile: string;
  /** Once every file was looked at: about how many the threat database has not answered yet. */
  cloudLeft: number;
  threatsFound: Finding[];
  lastScanResult: ScanResult | null;
  /** The results of this window's scans, newest first; only the latest has its findings, which may be thousands. */
  scanHistory: ScanResult[];
  error: string | null;
  /** The scan that could not start; null when `error` is about the running one. */
  errorOf: ScanType | null;
  /** Milliseconds since 1970; null for a scan that something else started. */
  startTime: number | null;
  elapsedSeconds: number;
  /** Why a decision failed, by the finding's id. */
  threatErrors: Record<string, string | undefined>;
  /** The ids of the findings whose decision is being carried out. */
  deciding: string[];
  starting: boolean;
  /** The core has stopped answering while a scan ran. */
  serviceSilent: boolean;
}

const SCAN_TYPES: string[] = ["quick", "full", "custom", "scheduled", "recheck"] satisfies ScanType[];
const MOST_RESULTS = 50;
/** What starts the scans of which the core first has to learn whether there is anything to do. */
const BEGINS_LATER = { custom: "start_custom_scan", recheck: "recheck_findings" } as const;

const fresh = {
  status: "idle" as ScanStatus,
  scanType: null,
  progress: 0,
  filesScanned: 0,
  currentFile: "",
  cloudLeft: 0,
  threatsFound: [],
  error: null,
  errorOf: null,
  startTime: null,
  elapsedSeconds: 0,
  threatErrors: {},
  deciding: [],
  serviceSilent: false,
};
const initial: ScanState = { ...fresh, lastScanResult: null, scanHistory: [], starting: false };

export function isRunning({ status }: Pick<ScanState, "status">): boolean {
  return status === "scanning" || status === "paused";
}

/** Whether a running scan keeps others from starting. One that only waits for the threat database makes room. */
export function isBusy(state: Pick<ScanState, "status" | "cloudLeft">): boolean {
  return isRunning(state) && state.cloudLeft === 0;
}

/** The current or the last scan, and what people decide about its findings. */
export const scan = createStore(initial, ({ get, set, subscribe }) => {
  /** Starting and stopping reach the core in the order in which people ask for them. */
  const changes = new Changes();
  const decisions: Decisions = new Map();
  let stopWatching = () => {};

  const busy = () => get().starting || isRunning(get());

  /** Completes a scan that only waits for the threat database, and lets this window take its result. Throws when the
   * core refuses: that scan goes on. */
  async function makeRoom() {
    if (!isRunning(get())) return;
    await changes.make(() => invoke("cancel_scan"));
    await new Promise<void>((resolve) => {
      const look = () => {
        if (isRunning(get())) return;
        unsubscribe();
        resolve();
      };
      const unsubscribe = subscribe(look);
      look();
    });
  }

  function begin(scanType: ScanType, more: Partial<ScanState>) {
    decisions.clear();
    set({ ...fresh, status: "scanning", scanType, ...more });
  }

  async function start(type: "quick" | "full" | "custom" | "recheck") {
    if (get().starting || isBusy(get())) return;
    set({ starting: true, error: null, errorOf: null });
    try {
      if (isRunning(get())) await makeRoom();
    } catch (error) {
      return set({ error: errorText(error), errorOf: type, starting: false });
    }
    const show = () => begin(type, { currentFile: "Initializing scan...", startTime: Date.now() });
    try {
      if (type === "quick" || type === "full") {
        show();
        await changes.make(() => invoke("start_scan", { scanType: type }));
        watch();
      } else if (await changes.make<unknown>(() => invoke(BEGINS_LATER[type]))) {
        show();
        watch();
      } else if (type === "recheck") {
        // Nothing waits for a decision any more.
        await protection.fetch();
      }
      set({ starting: false });
    } catch (error) {
      const status = isRunning(get()) ? "idle" : get().status;
      set({ status, error: errorText(error), errorOf: type, starting: false });
      // Another scan may be in its way.
      await follow(SCAN_TYPES);
    }
  }

  /** Follows a scan that something else started, such as the schedule. A check that a company's console ordered stays as
   * quiet as the one before a decision. */
  const join = () => follow(SCAN_TYPES.filter((type) => type !== "recheck"));

  async function follow(types: string[]) {
    if (busy()) return;
    const progress = await invoke("get_scan_progress").catch(() => null);
    if (!progress || busy() || !isRunning(progress) || !types.includes(progress.scan_type)) return;
    begin(progress.scan_type as ScanType, {});
    set(fromAnswer(progress));
    watch();
  }

  function watch() {
    const { startTime, scanType } = get();
    const stopPolling = pollScan(scanType!, {
      answered: take,
      silent: () => set({ serviceSilent: true }),
    });
    let before = startTime ?? 0;
    let spent = 0;
    const clock = setInterval(() => {
      const now = Date.now();
      if (get().status !== "paused") spent += now - before;
      before = now;
      if (startTime !== null) set({ elapsedSeconds: Math.floor(spent / 1000) });
    }, 1000);
    stopWatching = () => {
      stopPolling();
      clearInterval(clock);
    };
  }

  /** Something else started another scan when this one had only to wait; its result is in the history. */
  async function followOther() {
    stopWatching();
    set(fresh);
    await Promise.all([protection.fetch(), foundFiles.fetch()]);
    await join();
  }

  function fromAnswer(progress: ScanProgress) {
    return {
      status: progress.status,
      progress: progress.progress,
      filesScanned: progress.files_scanned,
      currentFile: progress.current_file,
      cloudLeft: progress.cloud_left ?? 0,
      threatsFound: findingsOf(progress, get().threatsFound, decisions),
      serviceSilent: false,
    };
  }

  async function take(progress: ScanProgress) {
    if (progress.status !== "idle" && progress.scan_type !== get().scanType) return followOther();
    if (isRunning(progress)) return set(fromAnswer(progress));

    stopWatching();
    // The page says with the result what waits for a decision.
    await Promise.all([protection.fetch(), foundFiles.fetch()]);
    if (!isRunning(get())) return; // people stopped waiting
    const now = fromAnswer(progress);
    if (progress.status === "idle") set(now);
    else {
      const result = resultOf(progress, now.threatsFound);
      const earlier = get().scanHistory.map((each) => ({ ...each, findings: [] }));
      const scanHistory = [result, ...earlier].slice(0, MOST_RESULTS);
      set({ ...now, lastScanResult: result, scanHistory });
      if (progress.status === "completed") void notifyOfScan(result);
    }
    if (progress.quarantined_ids.length > 0) void quarantine.fetch();
  }

  function resultOf(progress: ScanProgress, findings: Finding[]): ScanResult {
    const { scanType, startTime, elapsedSeconds } = get();
    const measured = startTime === null ? (progress.duration ?? 0) : elapsedSeconds;
    const duration = (progress.status === "completed" && progress.duration) || measured;
    const now = Date.now();
    return {
      scanType,
      startedAt: new Date(startTime ?? now - duration * 1000).toISOString(),
      completedAt: new Date(now).toISOString(),
      filesScanned: progress.files_scanned,
      findings,
      duration,
      cloudUnchecked: progress.cloud_unchecked ?? 0,
      notChecked: progress.not_checked ?? 0,
      unchanged: progress.unchanged ?? 0,
      skippedFolders: progress.skipped_folders ?? 0,
    };
  }

  async function control(command: "pause_scan" | "resume_scan" | "cancel_scan", after?: ScanStatus) {
    set({ error: null, errorOf: null });
    try {
      await changes.make(() => invoke(command));
      if (after && isRunning(get())) set({ status: after });
    } catch (error) {
      set({ error: errorText(error) });
    }
  }

  function stopWaiting() {
    stopWatching();
    set({
      ...fresh,
      error:
        "This page stopped waiting for the scan. If it is still running, it finishes on its own and shows in Scan History.",
    });
  }

  /** Carries out the same decision about findings, one after the other; `make` gives the ids of all that it settled. */
  async function decide(
    findings: string[],
    action: "quarantined" | "ignored",
    make: (id: string) => Promise<string[]>,
  ) {
    const ids = findings.filter((id) => !get().deciding.includes(id));
    if (ids.length === 0) return;
    const errors: ScanState["threatErrors"] = Object.fromEntries(ids.map((id) => [id, undefined]));
    set({ deciding: [...get().deciding, ...ids], threatErrors: { ...get().threatErrors, ...errors } });
    // The list of what waits must not come back as it was before.
    await foundFiles.change(async () => {
      for (const id of ids) {
        try {
          for (const each of await make(id)) decisions.set(each, action);
        } catch (error) {
          errors[id] = errorText(error);
        }
      }
    });
    // Ahead of the findings: what waits beside them would seem to have been found earlier.
    await protection.fetch();
    const { threatsFound, lastScanResult: last } = get();
    set({
      threatsFound: decided(threatsFound, decisions),
      lastScanResult: last && { ...last, findings: decided(last.findings, decisions) },
      threatErrors: { ...get().threatErrors, ...errors },
      deciding: get().deciding.filter((id) => !ids.includes(id)),
    });
    if (action === "quarantined") void quarantine.fetch();
  }

  return {
    start,
    join,
    makeRoom,
    pause: () => control("pause_scan", "paused"),
    resume: () => control("resume_scan", "scanning"),
    cancel: () => control("cancel_scan"),
    stopWaiting,

    trust: (id: string) =>
      decide([id], "ignored", async (threatId) => {
        await invoke("trust_reported_threat", { threatId });
        return [threatId];
      }),

    excludeFolder: (id: string) =>
      decide([id], "ignored", async (threatId) => {
        const { cleared } = await invoke("exclude_reported_threat_folder", { threatId });
        return [threatId, ...cleared];
      }),

    /** `taken` hears of each file that is in quarantine. */
    quarantine: (ids: string[], taken = () => {}) =>
      decide(ids, "quarantined", async (threatId) => {
        await invoke("quarantine_reported_threat", { threatId });
        taken();
        return [threatId];
      }),
  };
});
