import { memo } from "react";
import { showFate } from "../../formats/detections";
import { LongList } from "../../parts/LongList";
import { WaitingFile } from "../../parts/WaitingFile";
import type { StandingFinding } from "../../stores/scanFindings";

interface Props {
  of: StandingFinding[];
  /** The id of the element that names them. */
  labelledBy?: string;
}

/** Findings of a scan, each with the decisions about it or with what became of it. */
export const Findings = memo(function Findings({ of, labelledBy }: Props) {
  return (
    <LongList
      items={of}
      rowHeight={95}
      labelledBy={labelledBy}
      row={(finding) => <WaitingFile file={finding} fate={showFate(finding)} />}
    />
  );
});
