import { Fragment } from "react";
import { Link } from "../core/router";
import { useStore } from "../core/store";
import { showDateAndTime } from "../formats/dates";
import { tellDetections } from "../formats/detections";
import { nameOf, showName } from "../formats/paths";
import type { DetectionHistory } from "../stores/detections";
import { Answered } from "./Answered";
import { LongList } from "./LongList";

/** The detection history: each line leads to what can be done about it. */
export function DetectionList({ history }: { history: DetectionHistory }) {
  const answer = useStore(history, (state) => state);
  return (
    <section className="section">
      <h2 id="detections">Detection history</h2>
      <Answered answer={answer} fetch={history.fetch}>
        {(detections) =>
          detections.length === 0 ? (
            <p>
              <strong>Nothing has been found yet</strong>
              <small>Every threat and every alert leaves a line here.</small>
            </p>
          ) : (
            <LongList
              labelledBy="detections"
              rowHeight={32}
              items={tellDetections(detections)}
              row={(detection) => (
                <Link className="row" to={`/threat/${detection.id}`}>
                  <time>{showDateAndTime(detection.detected_at)}</time>
                  <span>
                    {showName(nameOf(detection.path))}, <ThreatName>{detection.name}</ThreatName>
                  </span>
                  <span>
                    {detection.waits || detection.review === "alert" ? (
                      <strong>{detection.outcome}</strong>
                    ) : (
                      detection.outcome
                    )}
                  </span>
                </Link>
              )}
            />
          )
        }
      </Answered>
    </section>
  );
}

/** Where there is little room, it wraps after a dot, not within a word. */
function ThreatName({ children }: { children: string }) {
  return children.split(".").map((word, at) => (
    <Fragment key={at}>
      {at > 0 && (
        <>
          .<wbr />
        </>
      )}
      {word}
    </Fragment>
  ));
}
