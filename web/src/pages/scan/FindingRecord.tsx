import { memo, useLayoutEffect, useRef } from "react";
import { goTo } from "../../core/router";
import { useStore } from "../../core/store";
import { folderOf, nameOf, showName } from "../../formats/paths";
import { tellSeen } from "../../formats/threats";
import { FileRecord } from "../../parts/FileRecord";
import { Menu } from "../../parts/Menu";
import { useFolder } from "../../parts/useOpening";
import { mayExclude } from "../../stores/exclusions";
import { scan } from "../../stores/scan";
import type { Finding } from "../../stores/scanFindings";

interface Props {
  finding: Finding;
  /** What became of its file in the end, if no decision is left: one from quarantine may be back. */
  fate?: string;
}

/** A finding of the current scan with the decisions that are possible, or with what became of it. */
export const FindingRecord = memo(function FindingRecord({ finding, fate }: Props) {
  const { id, name, path, severity, threatType, action } = finding;
  const reviewable = finding.reviewable && fate === undefined;
  const refused = useStore(scan, (state) => state.threatErrors[id]);
  const deciding = useStore(scan, (state) => state.deciding.includes(id));
  const folder = useFolder("detection", id);
  const file = showName(nameOf(path));
  /** A known threat cannot be marked safe. */
  const known = finding.verdict === "malicious";

  // The button that was pressed goes: the keyboard's place is now what became of the file.
  const outcome = useRef<HTMLSpanElement>(null);
  const decided = useRef(false);
  useLayoutEffect(() => {
    if (decided.current) outcome.current?.focus();
  }, [reviewable]);
  const decide = (decision: (id: string) => Promise<void>) => () => {
    decided.current = true;
    return decision(id);
  };
  const exclude = async () => (await mayExclude(folderOf(path))) && decide(scan.excludeFolder)();

  return (
    <FileRecord
      severity={severity}
      waits={reviewable}
      aside={threatType}
      path={path}
      threat={name}
      seen={tellSeen(name)}
      error={refused ?? folder.error}
    >
      {reviewable ? (
        <>
          <button
            className="button small"
            aria-label={`Quarantine ${file}`}
            disabled={deciding}
            onClick={decide((id) => scan.quarantine([id]))}
          >
            Quarantine
          </button>
          {!known && (
            <button
              className="button small"
              aria-label={`Not a threat: ${file}`}
              disabled={deciding}
              onClick={decide(scan.trust)}
            >
              Not a threat
            </button>
          )}
          <Menu
            of={nameOf(path)}
            disabled={deciding}
            choices={[
              ...(known ? [] : [{ label: "Exclude its folder", choose: exclude }]),
              ...folder.choices,
              { label: "Show details", choose: () => goTo(`/threat/${id}`) },
            ]}
          />
        </>
      ) : (
        <span ref={outcome} tabIndex={-1}>
          {fate ?? OUTCOMES[action]}
        </span>
      )}
    </FileRecord>
  );
});

const OUTCOMES = { pending: "Left in place", quarantined: "Quarantined", ignored: "Marked safe" };
