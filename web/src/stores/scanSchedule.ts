import { invoke } from "../core/call";
import type { ScanSchedule } from "../core/features/scans";
import { createAnswer } from "./answer";

const view = createAnswer(() => invoke("get_scan_schedule"));

/** When scans run by themselves. A change shows at once, and goes back when the core refuses it. */
export const scanSchedule = Object.assign(view, {
  async save(change: Partial<ScanSchedule>) {
    const before = view.get().value;
    if (!before) return;
    const { enabled, scan_type, frequency, time, day_of_week } = { ...before, ...change };
    const config: ScanSchedule = { enabled, scan_type, frequency, time, day_of_week };
    view.set({ value: { ...before, ...config } });
    const saved = await view.change(() => invoke("set_scan_schedule", { config }));
    if (!saved && view.get().error) view.set({ value: before });
  },
});
