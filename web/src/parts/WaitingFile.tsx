import { useState } from "react";
import type { Detection } from "../core/features/findings";
import { nameOf } from "../formats/paths";
import { decideAgain, type Decision, type Outcome } from "../stores/decideAgain";
import { FileRecord } from "./FileRecord";
import { Menu } from "./Menu";
import { useFolder } from "./useFolder";

interface Props {
  detection: Pick<Detection, "id" | "name" | "path" | "severity" | "threat_type">;
  /** The file no longer waits. */
  settled(): unknown;
}

/** A file that an earlier scan found and left in place, with the decisions about it. */
export function WaitingFile({ detection, settled }: Props) {
  const { id, name, path, severity, threat_type } = detection;
  const [checking, setChecking] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const folder = useFolder("detection", id);

  const decide = (decision: Decision) => async () => {
    setChecking(true);
    const result = await decideAgain(path, decision);
    setOutcome(result);
    setChecking(false);
    if (result.done) settled();
  };

  return (
    <FileRecord
      severity={severity}
      waits={!outcome?.done}
      aside={threat_type}
      path={path}
      threat={name}
      error={outcome?.done === false ? outcome.text : folder.error}
    >
      {outcome?.done ? (
        <span role="status">{outcome.text}</span>
      ) : (
        <>
          <button className="button small" disabled={checking} onClick={decide("quarantine")}>
            {checking ? "Checking…" : "Quarantine"}
          </button>
          <button className="button small" disabled={checking} onClick={decide("trust")}>
            Not a threat
          </button>
          <Menu
            of={nameOf(path)}
            disabled={checking}
            choices={[
              { label: "Exclude its folder", choose: decide("exclude") },
              { label: "Open folder", choose: folder.open },
            ]}
          />
        </>
      )}
    </FileRecord>
  );
}
