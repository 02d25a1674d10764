import type { Detection } from "../../core/features/findings";
import { tellMissing } from "../../formats/modules";
import { counted } from "../../formats/numbers";
import { FULL_SCAN_ADVISED, tellReviews } from "../../formats/reviews";
import type { ProtectionState } from "../../stores/protection";
import { nextStep } from "../../stores/protectionStatus";

interface News {
  title: string;
  text: string;
}

/** The news of the Dashboard: one sentence on how the computer stands, and what is behind it. `alerts` are those to review,
 * once they have come. */
export function tellStatus(state: ProtectionState, alerts: Detection[]): News {
  const toReview = countAlerts(state);
  if (toReview > 0 && alerts.length > 0) return tellReviews(alerts);
  if (toReview > 0) return { title: `${counted(toReview, "alert")} to review`, text: "" };

  const missing = tellMissing(state.modules);
  switch (state.overallStatus) {
    case "threats":
      return { title: nextStep(state)?.text ?? "Threats found", text: tellWaiting(state.unresolvedThreats) };
    case "attention":
      return FULL_SCAN_ADVISED;
    case "protected":
      return { title: "Protection is on", text: "Nothing waits for your decision." };
    case "partial":
      return { title: "Protection is partly on", text: missing };
    case "at-risk":
      return { title: "Most of the protection is not running", text: missing };
    case "disabled":
      return { title: "Protection is not running", text: missing };
    case "unknown":
      return tellUnknown(state);
  }
}

/** How many alerts ask for a review. They go before files: something may be at work. */
export function countAlerts({ findings }: ProtectionState): number {
  return findings?.alerts_to_review ?? 0;
}

function tellWaiting(files: number): string {
  const place = files === 1 ? "It is still in its place." : "They are still in their places.";
  return `${place} In quarantine a file cannot run, and you can restore it later.`;
}

function tellUnknown({ loaded, error }: ProtectionState): News {
  if (loaded)
    return {
      title: "Files may wait for your decision",
      text: "What was found so far could not be read. Which protection runs stands below.",
    };
  if (error === null) return { title: "Checking this computer…", text: "" };
  return { title: "How this computer stands is not known", text: "The protection did not answer." };
}
