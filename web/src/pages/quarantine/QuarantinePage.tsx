import { useEffect } from "react";
import type { Detection } from "../../core/features/findings";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { counted } from "../../formats/numbers";
import { Answered } from "../../parts/Answered";
import { DetectionList } from "../../parts/DetectionList";
import { ErrorText } from "../../parts/ErrorText";
import { LongList } from "../../parts/LongList";
import { QuarantinedFile } from "../../parts/QuarantinedFile";
import { RestoredFile } from "../../parts/RestoredFile";
import { ToReview } from "../../parts/ToReview";
import { recentDetections } from "../../stores/detections";
import { protection } from "../../stores/protection";
import { quarantine } from "../../stores/quarantine";

const NONE: Detection[] = [];
const LOOK_EVERY_MS = 15_000;

export default function QuarantinePage() {
  const { items, changes, loaded, error, errorId } = useStore(quarantine, (state) => state);
  /** Each file shows what is about itself, and the list why it has never come. */
  const otherError = loaded && !items.some(({ id }) => id === errorId) ? error : null;
  const detections = useStore(recentDetections, (state) => state.value) ?? NONE;
  const toReview = detections.filter(({ review }) => review);
  const findings = useStore(protection, (state) => state.findings);
  // Files go to quarantine by themselves, too. At once when something was found or decided.
  useEffect(() => whileVisible(look, LOOK_EVERY_MS), [findings, changes]);

  return (
    <div className="page">
      {toReview.length > 0 ? (
        <ToReview detections={toReview} history={recentDetections} />
      ) : (
        <header className="title">
          <h1>Quarantine</h1>
          {items.length > 0 && <p>{tellHeld(items.length)}</p>}
        </header>
      )}
      {toReview.length > 0 && items.length > 0 && (
        <header className="group">
          <h2>In quarantine</h2>
          <span>{tellHeld(items.length)}</span>
        </header>
      )}
      <RestoredFile />
      <ErrorText>{otherError}</ErrorText>
      {items.length > 0 ? (
        <LongList items={items} rowHeight={95} row={(item) => <QuarantinedFile item={item} />} />
      ) : (
        <NoFiles />
      )}
      <DetectionList history={recentDetections} />
      {detections.length >= 100 && (
        <Link className="link" to="/threat">
          Older detections
        </Link>
      )}
    </div>
  );
}

function look() {
  return Promise.all([quarantine.fetch(), recentDetections.fetch()]);
}

function tellHeld(files: number): string {
  return `${counted(files, "file is", "files are")} held here. ${files === 1 ? "It" : "They"} cannot run.`;
}

/** The list before its first answer, without one, and without files. */
function NoFiles() {
  const { items, loaded, error } = useStore(quarantine, (state) => state);
  return (
    <section className="section">
      <h2>Files</h2>
      <Answered answer={{ value: loaded ? items : null, error }} fetch={quarantine.fetch}>
        {() => (
          <p>
            <strong>Nothing is in quarantine</strong>
            <small>
              Files that Quelvane takes out of use are held here until you restore or delete them.
            </small>
          </p>
        )}
      </Answered>
    </section>
  );
}
