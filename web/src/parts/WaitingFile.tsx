import { useLayoutEffect, useRef, useState, type RefObject } from "react";
import type { Detection } from "../core/features/findings";
import { goTo, Link, usePath } from "../core/router";
import { useStore } from "../core/store";
import { folderOf, nameOf, showName } from "../formats/paths";
import { isKnownMalware, tellSeen } from "../formats/threats";
import { decideAgain, type Decision, type Outcome } from "../stores/decideAgain";
import { mayExclude } from "../stores/exclusions";
import { scan } from "../stores/scan";
import { FileRecord } from "./FileRecord";
import { Menu } from "./Menu";
import { useFolder } from "./useOpening";

interface Props {
  file: Pick<Detection, "id" | "name" | "path" | "severity" | "threat_type" | "action">;
  /** What became of the file without this record, if it no longer waits. */
  fate?: string;
}

/** A found file that waits for a decision, with those that are possible; and then what became of it. */
export function WaitingFile({ file, fate }: Props) {
  const { id, name, path, severity, threat_type, action } = file;
  const mayTrust = !isKnownMalware(name);
  const isOnItsPage = usePath().startsWith("/threat/");
  const [checking, setChecking] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  // Found anew at the same place, it waits anew: what came of the last decision is over.
  const [settled, setSettled] = useState(fate !== undefined);
  if (settled !== (fate !== undefined)) {
    setSettled(!settled);
    if (settled) setOutcome(null);
  }
  const folder = useFolder("detection", id);
  const shown = showName(nameOf(path));
  const told = outcome?.done ? outcome.text : checking ? undefined : fate;
  // All that wait may be decided about at once.
  const deciding = useStore(scan, (state) => state.deciding.includes(id)) || checking;
  const refused = useStore(scan, (state) => state.threatErrors[id]);

  // The pressed button has gone, or was disabled: the keyboard goes on where it was.
  const place = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (outcome && document.activeElement === document.body) place.current!.focus();
  }, [outcome]);

  const decide = (decision: Decision) => async () => {
    setChecking(true);
    setOutcome(null);
    setOutcome(await decideAgain(file, decision));
    setChecking(false);
  };
  const exclude = async () => (await mayExclude(folderOf(path))) && decide("exclude")();

  return (
    <FileRecord
      severity={severity}
      waits={told === undefined}
      aside={threat_type}
      path={path}
      threat={name}
      seen={tellSeen(name)}
      error={(told === undefined && (outcome?.text ?? refused)) || folder.error}
    >
      {told !== undefined ? (
        <span ref={place} role="status" tabIndex={-1}>
          {told}
          {action === "allowed" && (
            <small>
              <Link className="link" to="/settings#exclusions">
                See Exclusions
              </Link>
            </small>
          )}
        </span>
      ) : (
        <>
          <button
            ref={place as RefObject<HTMLButtonElement>}
            className="button small"
            aria-label={deciding ? undefined : `Quarantine ${shown}`}
            disabled={deciding}
            onClick={decide("quarantine")}
          >
            {deciding ? "Checking…" : "Quarantine"}
          </button>
          {mayTrust && (
            <button
              className="button small"
              aria-label={`Not a threat: ${shown}`}
              disabled={deciding}
              onClick={decide("trust")}
            >
              Not a threat
            </button>
          )}
          <Menu
            of={nameOf(path)}
            disabled={deciding}
            choices={[
              ...(mayTrust ? [{ label: "Exclude its folder", choose: exclude }] : []),
              ...folder.choices,
              ...(isOnItsPage ? [] : [{ label: "Show details", choose: () => goTo(`/threat/${id}`) }]),
            ]}
          />
        </>
      )}
    </FileRecord>
  );
}
