import { invoke } from "../core/call";
import type { SlownessDiagnostics } from "../core/features/performance";
import { tone } from "../formats/load";
import { showSize } from "../formats/numbers";
import { createCheck } from "./check";

/** What the Performance page looks at, by the names under which it tells what failed. All of it outlives the page, which
 * shows the last answers while it looks again. */
export const checks = {
  memory: createCheck(() => invoke("get_memory_info")),
  startup: createCheck(() => invoke("get_startup_list")),
  drives: createCheck(() => invoke("get_disk_drives")),
  junk: createCheck(() => invoke("scan_junk")),
  browsers: createCheck(() => invoke("scan_browsers")),
  diagnostics: createCheck(() => invoke("diagnose_slowness"), readDiagnosis),
  updates: createCheck(() => invoke("check_windows_updates")),
  drivers: createCheck(() => invoke("check_drivers")),
  registry: createCheck(() => invoke("scan_registry")),
  backup: createCheck(() => invoke("get_backup_status")),
};
/** Their sections have words of their own for a failure. */
export const installedPrograms = createCheck(() => invoke("list_installed_programs").catch(() => []));
export const driverUpdates = createCheck(() =>
  invoke("check_driver_updates").catch(() => ({ status: "error" as const, updates: [] })),
);

/** How many processes of a kind are shown. */
export const SHOWN_PROCESSES = 8;

/** The figures as they are shown: everything else changes with every look. */
function readDiagnosis(diagnosis: SlownessDiagnostics): string {
  const { cpu_usage_percent: cpu, memory_usage_percent: memory } = diagnosis;
  const processes = (list: SlownessDiagnostics["top_cpu_processes"], figure: "cpu" | "memory") =>
    list
      .slice(0, SHOWN_PROCESSES)
      .map((each) => [
        each.pid,
        each.started_at,
        each.name,
        figure === "cpu" ? each.cpu_percent.toFixed(1) : showSize(each.memory_bytes),
        each.can_end,
      ]);
  return JSON.stringify([
    diagnosis.issues,
    [Math.round(cpu), tone.cpu(cpu)],
    [Math.round(memory), tone.memory(memory)],
    showSize(diagnosis.memory_used_bytes),
    showSize(diagnosis.memory_total_bytes),
    diagnosis.startup_count,
    processes(diagnosis.top_cpu_processes, "cpu"),
    processes(diagnosis.top_memory_processes, "memory"),
  ]);
}

const BETWEEN_WAVES_MS = 50;

/** Looks at everything, first at what is read first. The returned function has it begin nothing more. */
export function checkInWaves(): () => void {
  let ended = false;
  const all = (...some: { run(): Promise<void> }[]) => Promise.all(some.map((check) => check.run()));
  const waves = [
    () => all(checks.memory, checks.startup, checks.drives),
    () => all(checks.diagnostics, checks.junk),
    () => {
      // These two may take minutes.
      void all(checks.updates, driverUpdates);
      return all(checks.browsers);
    },
    () => all(checks.drivers, checks.registry, checks.backup, installedPrograms),
  ];
  void (async () => {
    for (const wave of waves) {
      if (ended) return;
      await wave();
      await new Promise((resolve) => setTimeout(resolve, BETWEEN_WAVES_MS));
    }
  })();
  return () => {
    ended = true;
  };
}
