import { REVIEWS } from "../../formats/detections";
import { tellMissing } from "../../formats/modules";
import type { ProtectionState } from "../../stores/protection";
import { nextStep } from "../../stores/protectionStatus";

/** The news of the Dashboard: one sentence on how the computer stands, and what is behind it. */
export function tellStatus(state: ProtectionState): { title: string; text: string } {
  const missing = tellMissing(state.modules);
  switch (state.overallStatus) {
    case "threats":
      return { title: nextStep(state)?.text ?? "Threats found", text: tellWaiting(state.unresolvedThreats) };
    case "attention":
      return { title: "A Full Scan is advised", text: REVIEWS.check };
    case "protected":
      return { title: "This computer is protected", text: "Nothing waits for your decision." };
    case "partial":
      return { title: "This computer is partly protected", text: missing };
    case "at-risk":
      return { title: "This computer is at risk", text: missing };
    case "disabled":
      return { title: "Protection is not running", text: missing };
    case "unknown":
      return tellUnknown(state);
  }
}

function tellWaiting(files: number): string {
  if (files === 0) return REVIEWS.alert;
  const place = files === 1 ? "It is still in its place." : "They are still in their places.";
  return `${place} In quarantine a file cannot run, and you can restore it later.`;
}

function tellUnknown({ loaded, error }: ProtectionState): { title: string; text: string } {
  if (loaded)
    return {
      title: "Files may wait for your decision",
      text: "What was found so far could not be read. Which protection runs stands below.",
    };
  if (error === null) return { title: "Checking this computer…", text: "" };
  return { title: "How this computer stands is not known", text: "The protection did not answer." };
}
