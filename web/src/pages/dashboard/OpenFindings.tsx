import { useState } from "react";
import type { FoundFile } from "../../core/features/findings";
import { showFate, worstFirst } from "../../formats/detections";
import { Answered } from "../../parts/Answered";
import { FileRecord } from "../../parts/FileRecord";
import { LongList } from "../../parts/LongList";
import { WaitingFile } from "../../parts/WaitingFile";
import { foundFiles } from "../../stores/foundFiles";
import { protection } from "../../stores/protection";
import { useStore } from "../../stores/store";

const NONE: FoundFile[] = [];

/** The files that wait for a decision. */
export function OpenFindings() {
  const answer = useStore(foundFiles, (state) => state);
  const waiting = useStore(protection, (state) => state.unresolvedThreats);
  const files = answer.value ?? NONE;

  // A file stays in its place after the decision, and a new one comes last: nothing moves under the pointer.
  const [listed, setListed] = useState(NONE);
  const paths = new Set(listed.map(({ path }) => path));
  const open = files.filter(({ state, path }) => state === "needs_action" && !paths.has(path));
  if (open.length > 0) setListed([...listed, ...worstFirst(open)]);

  if (waiting === 0 && listed.length === 0) return null;
  const byPath = new Map(files.map((file) => [file.path, file]));
  return (
    <Answered answer={answer} fetch={foundFiles.fetch}>
      {() => (
        <LongList
          rowHeight={59}
          // Another check gives a file a new id, and may leave it out when very many wait.
          items={listed.map((file) => ({ id: file.path, file: byPath.get(file.path) ?? file }))}
          row={({ file }) => <OpenFinding file={file} />}
        />
      )}
    </Answered>
  );
}

function OpenFinding({ file }: { file: FoundFile }) {
  const [decided, setDecided] = useState(false);
  const settled = () => {
    setDecided(true);
    void foundFiles.fetch();
  };
  // It stays after the decision, to say what came of it.
  if (file.state === "needs_action" || decided) return <WaitingFile detection={file} settled={settled} />;
  return (
    <FileRecord severity={file.severity} aside={file.threat_type} path={file.path} threat={file.name}>
      {showFate(file)}
    </FileRecord>
  );
}
