import type { ModuleStatus, OverallStatus } from "../core/features/protection";
import { counted } from "../formats/numbers";
import type { ProtectionState } from "./protection";

export type Tone = "good" | "warning" | "critical" | "muted";

/** The protection's status in a few words, and its colour. */
export const STATUS: Record<OverallStatus, { label: string; tone: Tone }> = {
  protected: { label: "Protected", tone: "good" },
  partial: { label: "Partial", tone: "warning" },
  "at-risk": { label: "At Risk", tone: "critical" },
  threats: { label: "Threats found", tone: "critical" },
  attention: { label: "Needs attention", tone: "warning" },
  disabled: { label: "Disabled", tone: "muted" },
  unknown: { label: "Checking…", tone: "muted" },
};

export interface NextStep {
  text: string;
  /** The page where it can be done. */
  page: "/" | "/quarantine" | "/protection";
}

/** The one thing that people should do next, if there is any. */
export function nextStep({
  overallStatus,
  unresolvedThreats,
  findings,
  modules,
}: ProtectionState): NextStep | null {
  const alerts = findings?.alerts_to_review ?? 0;
  const toCheck = findings?.to_check ?? 0;
  const missing = modules.filter((module) => module.status !== "active");

  if (overallStatus === "threats" && unresolvedThreats > 0)
    return { text: `${counted(unresolvedThreats, "file waits", "files wait")} for your decision`, page: "/" };
  if (overallStatus === "threats" && alerts > 0)
    return { text: `${counted(alerts, "alert")} to review`, page: "/quarantine" };
  if (overallStatus === "attention" && toCheck > 0) return { text: "Full Scan advised", page: "/" };
  if (["partial", "at-risk", "disabled"].includes(overallStatus) && missing.length > 0)
    return { text: countMissing(missing), page: "/protection" };
  return null;
}

/** One that is switched on is never called off. */
function countMissing(modules: ModuleStatus[]): string {
  const count = modules.length;
  return modules.every(({ status }) => status === "inactive")
    ? `${counted(count, "protection module")} off`
    : `${counted(count, "protection module needs", "protection modules need")} attention`;
}
