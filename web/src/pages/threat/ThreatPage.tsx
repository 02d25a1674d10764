import { useEffect, useState } from "react";
import { usePath } from "../../core/router";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { showDateAndTime } from "../../formats/dates";
import { showFinder, tellDetections, type ToldDetection } from "../../formats/detections";
import { fileKey, nameOf, showName } from "../../formats/paths";
import { tellSeen } from "../../formats/threats";
import { CopyPath } from "../../parts/CopyButton";
import { DetectionList } from "../../parts/DetectionList";
import { FilePath } from "../../parts/FilePath";
import { QuarantinedFile } from "../../parts/QuarantinedFile";
import { RestoredFile } from "../../parts/RestoredFile";
import { ToReview } from "../../parts/ToReview";
import { WaitingFile } from "../../parts/WaitingFile";
import { allDetections } from "../../stores/detections";
import { protection } from "../../stores/protection";
import { quarantine } from "../../stores/quarantine";

const LOOK_EVERY_MS = 15_000;

/** One detection with what can be done about it, and below it all others. */
export default function ThreatPage() {
  const id = usePath().split("/")[2];
  const value = useStore(allDetections, (state) => state.value);
  const changes = useStore(quarantine, (state) => state.changes);
  const findings = useStore(protection, (state) => state.findings);
  /** The detection that the history was asked for. */
  const [sought, setSought] = useState<string>();
  // At once when something was found or decided.
  useEffect(() => {
    const look = () => Promise.all([quarantine.fetch(), allDetections.open(id).then(() => setSought(id))]);
    return whileVisible(look, LOOK_EVERY_MS);
  }, [id, findings, changes]);

  const history = tellDetections(value ?? []);
  const opened = history.find((each) => each.id === id);
  // A file that was left in its place stands as its newest line tells. Every other line is about a file of its own.
  const detection = opened?.action === "reported" ? history.find((each) => isOfSameFile(each, opened)) : opened;
  return (
    <div className="page">
      {detection?.review ? (
        <ToReview detections={[detection]} history={allDetections} />
      ) : (
        <header className="title">
          <h1>{detection ? showName(nameOf(detection.path)) : "Detections"}</h1>
          {id && id === sought && value && !detection && <p>That detection is not in the history.</p>}
          {detection && <p>{detection.outcome}</p>}
        </header>
      )}
      <RestoredFile />
      {detection && <Decision key={id} of={detection} />}
      <DetectionList history={allDetections} />
    </div>
  );
}

function isOfSameFile(one: ToldDetection, other: ToldDetection): boolean {
  return fileKey(one) === fileKey(other) && one.action !== "alerted";
}

/** What can be done about it now, if anything, and what is known of it. */
function Decision({ of }: { of: ToldDetection }) {
  const held = useStore(quarantine, (state) => state.items.find(({ id }) => id === of.id));
  // It stays after the decision, to say what came of it.
  const [waited, setWaited] = useState(of.waits);
  if (of.waits && !waited) setWaited(true);
  const record = waited ? (
    <WaitingFile file={of} fate={of.waits ? undefined : of.outcome} />
  ) : (
    held && <QuarantinedFile item={held} />
  );
  // What asks for a review has its record above.
  const file = !of.review && record;
  return (
    <>
      {file}
      <Facts of={of} seen={file || of.action === "alerted" ? null : tellSeen(of.name)} />
    </>
  );
}

/** `seen` is what was seen in the file, unless that stands above. */
function Facts({ of, seen }: { of: ToldDetection; seen: string | null }) {
  return (
    <section className="section">
      <h2>Details</h2>
      <ul>
        <li className="row">
          <span>Found at</span>
          <FilePath>{of.path}</FilePath>
          <CopyPath path={of.path} />
        </li>
        <li className="row">
          <span>Threat</span>
          <span>
            {of.name}, {of.threat_type}
            {seen && <small>{seen}</small>}
          </span>
        </li>
        <li className="row">
          <span>Found by</span>
          <span>
            {showFinder(of)}, {showDateAndTime(of.detected_at)}
          </span>
        </li>
      </ul>
    </section>
  );
}
