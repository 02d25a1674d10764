import { useState } from "react";
import type { Detection } from "../core/features/findings";
import { showAge } from "../formats/dates";
import { nameOf, showName } from "../formats/paths";
import type { DetectionHistory } from "../stores/detections";
import { FileRecord } from "./FileRecord";
import { firstClick } from "./firstClick";

interface Props {
  detection: Detection;
  history: DetectionHistory;
  /** What happened, unless the page says it. */
  seen?: string;
}

/** A detection that asks to be looked at: an alert, or a known threat that left its place by itself. */
export function ReviewRecord({ detection, history, seen }: Props) {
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
      aside={showAge(detection.detected_at)}
      path={detection.path}
      threat={detection.name}
      seen={seen}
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
