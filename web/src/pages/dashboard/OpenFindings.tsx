import { useState } from "react";
import type { FoundFile } from "../../core/features/findings";
import { useStore } from "../../core/store";
import { showFate, worstFirst } from "../../formats/detections";
import { showCount } from "../../formats/numbers";
import { fileKey } from "../../formats/paths";
import { Answered } from "../../parts/Answered";
import { LongList } from "../../parts/LongList";
import { WaitingFile } from "../../parts/WaitingFile";
import { foundFiles } from "../../stores/foundFiles";
import { protection } from "../../stores/protection";
import { nextStep } from "../../stores/protectionStatus";
import { countAlerts } from "./sentences";

const NONE: FoundFile[] = [];
/** With more, the rest of the page would be out of reach. */
const FEW = 8;

function ownFirst(files: FoundFile[]) {
  return [...files.filter((file) => !file.of_others), ...files.filter((file) => file.of_others)];
}

/** The files that wait for a decision, the worst first. */
export function OpenFindings() {
  const answer = useStore(foundFiles, (state) => state);
  const status = useStore(protection, (state) => state);
  const waiting = status.unresolvedThreats;
  const files = answer.value ?? NONE;

  // A file stays in its place after the decision, and a new one comes last: nothing moves under the pointer. Only what
  // another account may have put there, and any number of it, makes way for the person's own.
  const [listed, setListed] = useState(NONE);
  const [all, setAll] = useState(false);
  const known = new Set(listed.map(fileKey));
  const open = files.filter((file) => file.state === "needs_action" && !known.has(fileKey(file)));
  if (open.length > 0) {
    // One that was renamed keeps its id, and its place.
    const renamed = new Map(open.map((file) => [file.id, file]));
    const before = listed.map((file) => renamed.get(file.id) ?? file);
    const added = open.filter((file) => !before.includes(file));
    setListed(ownFirst([...before, ...worstFirst(added)]));
  }

  if (waiting === 0 && listed.length === 0) return null;
  const byKey = new Map(files.map((file) => [fileKey(file), file]));
  // The core may leave a file out when very many wait; one that is known by its id alone may have a new one.
  const current = listed.filter((file) => byKey.has(fileKey(file)) || fileKey(file) === file.path);
  const shown = all ? current : current.slice(0, FEW);
  const more = current.length - shown.length;
  return (
    <Answered answer={answer} fetch={foundFiles.fetch}>
      {() => (
        <>
          {countAlerts(status) > 0 && (
            <header className="group">
              <h2>{waiting > 0 ? nextStep(status)?.text : "No file waits any more"}</h2>
            </header>
          )}
          <LongList
            rowHeight={95}
            items={shown.map((file) => ({ id: fileKey(file), file: byKey.get(fileKey(file)) ?? file }))}
            // It stays after the decision, to say what came of it. Found anew, it waits anew.
            row={({ id, file }) => {
              // One that the core leaves out was decided on, and how isn't known here.
              const unknown = waiting > 0 ? undefined : "No longer waits";
              return (
                <WaitingFile key={file.id} file={file} fate={byKey.has(id) ? showFate(file) : unknown} />
              );
            }}
          />
          {more > 0 && (
            <div className="actions rest">
              <button className="button" onClick={() => setAll(true)}>
                Show {showCount(more)} more
              </button>
            </div>
          )}
        </>
      )}
    </Answered>
  );
}
