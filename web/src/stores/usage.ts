import { errorText, invoke } from "../core/call";
import type { BatteryView, Period, UsageReport, UsageStatus } from "../core/features/usage";
import { createStore } from "../core/store";

export interface Usage {
  status: UsageStatus | null;
  period: Period;
  /** The last good one; that of another period until the chosen one's is there. */
  report: UsageReport | null;
  /** That of the chosen period. */
  battery: BatteryView | null;
  error: string | null;
  refreshing: boolean;
  starting: boolean;
}

const initial: Usage = {
  status: null,
  period: "today",
  report: null,
  battery: null,
  error: null,
  refreshing: false,
  starting: false,
};

/** Whether there is, or will be, anything to show. */
export const hasReport = (status: UsageStatus | null) =>
  status !== null && status.supported && (status.counting || status.has_data);

/** How the computer was used. Each visit of the page has a store of its own. */
export function createUsage() {
  return createStore(initial, ({ get, set }) => {
    let lastReport = 0;
    let lastBattery = 0;

    async function take(question: Promise<UsageStatus>) {
      try {
        set({ status: await question, error: null, starting: false });
      } catch (error) {
        return set({ error: errorText(error), starting: false });
      }
      if (hasReport(get().status)) await fetchReport();
    }

    async function fetchReport() {
      const question = ++lastReport;
      const { period } = get();
      try {
        const report = await invoke("usage_report", { range: period });
        if (question !== lastReport) return;
        set({ report, error: null, refreshing: false });
        await fetchBattery(period);
      } catch (error) {
        if (question === lastReport) set({ error: errorText(error), refreshing: false });
      }
    }

    async function fetchBattery(period: Period) {
      const question = ++lastBattery;
      const battery = await invoke("usage_battery", { range: period }).catch(silent);
      if (question === lastBattery && period === get().period) set({ battery });
    }

    return {
      open: () => take(invoke("usage_status")),
      start() {
        set({ error: null, starting: true });
        return take(invoke("usage_start"));
      },
      choose(period: Period) {
        set({ period, battery: null });
        return fetchReport();
      },
      refresh() {
        set({ refreshing: true });
        return fetchReport();
      },
    };
  });
}

/** What stands for an answer about the battery that failed. */
function silent(error: unknown): BatteryView {
  return {
    said: false,
    why: errorText(error),
    read_at: null,
    from: null,
    on_battery: false,
    apps: [],
    screen_share: null,
  };
}
