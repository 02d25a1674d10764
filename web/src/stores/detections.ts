import { invoke } from "../core/call";
import { createAnswer } from "./answer";
import { withFates } from "./fates";
import { protection } from "./protection";

function history(limit: number) {
  let opened: { opened?: string } = {};
  const answer = createAnswer(async () =>
    withFates(await invoke("get_detection_history", { limit, ...opened })),
  );
  return Object.assign(answer, {
    /** Has the history tell of this detection, too, however old it is. */
    open(id?: string) {
      opened = id ? { opened: id } : {};
      return answer.fetch();
    },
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
