import { invoke } from "../core/call";
import type { EndProcessOutcome, ProcessInfo } from "../core/features/performance";
import { showName } from "../formats/paths";

/** Ends a process, and gives what came of it. `program` is what people know it by. */
export function endProcess(
  { pid, name, started_at }: Pick<ProcessInfo, "pid" | "name" | "started_at">,
  program = name,
): Promise<EndProcessOutcome> {
  return invoke("end_process", { pid, name, startedAt: started_at }).catch(() => ({
    status: "refused",
    message: `Quelvane could not end ${showName(program)}.`,
  }));
}
