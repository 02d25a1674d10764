import { useState } from "react";
import type { Detection } from "../core/features/findings";
import { showDate } from "../formats/dates";
import { nameOf, showName } from "../formats/paths";
import type { DetectionHistory } from "../stores/detections";
import { FileRecord } from "./FileRecord";
import { firstClick } from "./firstClick";

/** A detection that asks to be looked at: an alert, or a known threat that left its place by itself. */
export function ReviewRecord({ detection, history }: { detection: Detection; history: DetectionHistory }) {
  const [marking, setMarking] = useState(false);
  const mark = async () => {
    setMarking(true);
    await history.markReviewed([detection.id]);
    setMarking(false);
  };
  return (
    <FileRecord
      severity={detection.severity}
      waits
      aside={showDate(detection.detected_at)}
      path={detection.path}
      threat={detection.name}
      place={detection.review === "check" ? "from" : "in"}
    >
      <button
        className="button small"
        aria-label={`Mark reviewed: ${showName(nameOf(detection.path))}`}
        disabled={marking}
        onClick={firstClick(mark)}
      >
        Mark reviewed
      </button>
    </FileRecord>
  );
}
