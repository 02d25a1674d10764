import { useLayoutEffect, useRef, useState, type RefObject } from "react";
import type { Detection } from "../core/features/findings";
import { folderOf, nameOf, showName } from "../formats/paths";
import { tellSeen } from "../formats/threats";
import { decideAgain, type Decision, type Outcome } from "../stores/decideAgain";
import { mayExclude } from "../stores/exclusions";
import { FileRecord } from "./FileRecord";
import { Menu } from "./Menu";
import { useFolder } from "./useOpening";

interface Props {
  detection: Pick<Detection, "id" | "name" | "path" | "severity" | "threat_type">;
  /** What became of the file without this record, if it no longer waits. */
  fate?: string;
  /** A decision here was carried out. */
  settled?(): unknown;
}

/** A file that an earlier scan found and left in place, with the decisions about it. */
export function WaitingFile({ detection, fate, settled }: Props) {
  const { id, name, path, severity, threat_type } = detection;
  const [checking, setChecking] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const folder = useFolder("detection", id);
  const file = showName(nameOf(path));
  const told = outcome?.done ? outcome.text : checking ? undefined : fate;

  // The pressed button has gone, or was disabled: the keyboard goes on where it was.
  const place = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (outcome && document.activeElement === document.body) place.current!.focus();
  }, [outcome]);

  const decide = (decision: Decision) => async () => {
    setChecking(true);
    setOutcome(null);
    const result = await decideAgain(detection, decision);
    setOutcome(result);
    setChecking(false);
    if (result.done) settled?.();
  };

  return (
    <FileRecord
      severity={severity}
      waits={told === undefined}
      aside={threat_type}
      path={path}
      threat={name}
      seen={tellSeen(name)}
      error={outcome?.done === false ? outcome.text : folder.error}
    >
      {told !== undefined ? (
        <span ref={place} role="status" tabIndex={-1}>
          {told}
        </span>
      ) : (
        <>
          <button
            ref={place as RefObject<HTMLButtonElement>}
            className="button small"
            aria-label={checking ? undefined : `Quarantine ${file}`}
            disabled={checking}
            onClick={decide("quarantine")}
          >
            {checking ? "Checking…" : "Quarantine"}
          </button>
          <button
            className="button small"
            aria-label={`Not a threat: ${file}`}
            disabled={checking}
            onClick={decide("trust")}
          >
            Not a threat
          </button>
          <Menu
            of={nameOf(path)}
            disabled={checking}
            choices={[
              {
                label: "Exclude its folder",
                choose: async () => (await mayExclude(folderOf(path))) && decide("exclude")(),
              },
              ...folder.choices,
            ]}
          />
        </>
      )}
    </FileRecord>
  );
}
