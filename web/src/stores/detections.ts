import { invoke } from "../core/call";
import { createAnswer } from "./answer";
import { withFates } from "./fates";
import { protection } from "./protection";

function history(limit: number) {
  const answer = createAnswer(async () => withFates(await invoke("get_detection_history", { limit })));
  return Object.assign(answer, {
    /** Marks detections as looked at, one after the other. */
    async markReviewed(ids: string[]) {
      await answer.change(async () => {
        for (const id of ids) await invoke("mark_detection_reviewed", { id });
      });
      await protection.fetch();
    },
  });
}

export type DetectionHistory = ReturnType<typeof history>;

/** What was found lately, newest first. */
export const recentDetections = history(100);
/** As much of it as the core tells. */
export const allDetections = history(500);
