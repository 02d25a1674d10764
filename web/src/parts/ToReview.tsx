import type { Detection } from "../core/features/findings";
import { Link } from "../core/router";
import { useStore } from "../core/store";
import { FULL_SCAN_ADVISED, tellReviews } from "../formats/reviews";
import type { DetectionHistory } from "../stores/detections";
import { ErrorText } from "./ErrorText";
import { LongList } from "./LongList";
import { ReviewRecord } from "./ReviewRecord";

/** Leads a page with what asks to be looked at: what happened, what to do now, and at last how to say that all is well. */
export function ToReview({ detections, history }: { detections: Detection[]; history: DetectionHistory }) {
  const refused = useStore(history, (state) => state.refused);
  const { title, text, marking } = tellReviews(detections);
  const isAdvice = title === FULL_SCAN_ADVISED.title;
  const ids = detections.map(({ id }) => id);
  return (
    <>
      <header className="lead">
        <div>
          <h1>{title}</h1>
          <p>{text}</p>
          <p>{marking}</p>
          <ErrorText>{refused}</ErrorText>
          {(isAdvice || ids.length > 1) && (
            <div className="actions">
              {isAdvice && (
                <Link className="button primary" to="/scan">
                  Open Scan
                </Link>
              )}
              {ids.length > 1 && (
                <button className="button" onClick={() => history.markReviewed(ids)}>
                  Mark all reviewed
                </button>
              )}
            </div>
          )}
        </div>
      </header>
      <LongList
        items={detections}
        rowHeight={59}
        row={(detection) => {
          const own = tellReviews([detection]);
          // What stands above is about the others.
          return (
            <ReviewRecord
              detection={detection}
              history={history}
              seen={own.title === title ? undefined : own.text}
            />
          );
        }}
      />
    </>
  );
}
