import type { SetupCheck } from "../../core/features/setupChecks";
import { ErrorText } from "../../parts/ErrorText";

/** What became of a press on "Fix". */
export type Fix = { state: "under way" } | { state: "done" | "refused"; text: string };

/** The check whose finding the core can mend. */
const FIXABLE = "temp_files";
const STATUS = {
  Pass: { word: "Passed", tone: "" },
  Warning: { word: "Warning", tone: "warning" },
  Fail: { word: "Critical", tone: "critical" },
  Unknown: { word: "Not checked", tone: "" },
};

interface Props {
  check: SetupCheck;
  fix(): unknown;
  fixed?: Fix;
}

/** What one check found, and what to do about it. */
export function SetupCheckRow({ check, fix, fixed }: Props) {
  const { id, name, category, description, status, recommendation } = check;
  const passed = status === "Pass";
  if (passed && !fixed) {
    return (
      <li className="row">
        <span>{name}</span>
        <span>{description}</span>
        <span className="quiet">{category}</span>
      </li>
    );
  }
  const { word, tone } = STATUS[status];
  const done = fixed?.state === "done" ? fixed.text : null;
  const fixing = fixed?.state === "under way";
  return (
    <li className="row open">
      <span>
        {name}
        <small>
          <span className={`severity ${tone}`}>{word}</span> · {category}
        </small>
      </span>
      <span>
        {description}
        {recommendation && <small>{recommendation}</small>}
        {done && !passed && <small role="status">{done}</small>}
        <ErrorText>{fixed?.state === "refused" ? fixed.text : null}</ErrorText>
      </span>
      {passed ? (
        <span role="status">{done}</span>
      ) : (
        id === FIXABLE && (
          <button className="button small" aria-label={`Fix ${name}`} disabled={fixing} onClick={fix}>
            {fixing ? "Fixing..." : "Fix"}
          </button>
        )
      )}
    </li>
  );
}
