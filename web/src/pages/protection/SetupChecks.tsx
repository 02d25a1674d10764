import { useEffect, useState } from "react";
import { errorText, invoke } from "../../core/call";
import type { SetupCheck, SetupResult } from "../../core/features/setupChecks";
import { useStore } from "../../core/store";
import { counted, showCount } from "../../formats/numbers";
import { ErrorLine } from "../../parts/ErrorText";
import { Folded } from "../../parts/Folded";
import { Tally, type Mark } from "../../parts/Tally";
import { setupChecks } from "../../stores/setupChecks";
import { SetupCheckRow, type Fix } from "./SetupCheckRow";

const MARKS: [SetupCheck["status"], Mark][] = [
  ["Pass", "done"],
  ["Fail", "critical"],
  ["Warning", "warning"],
  ["Unknown", ""],
];

/** How this computer itself is set up, and what to do about it. */
export function SetupChecks() {
  const { value: result, error, running } = useStore(setupChecks, (state) => state);
  const [fixes, setFixes] = useState<Record<string, Fix>>({});

  useEffect(() => void setupChecks.run(), []);

  const fix = async (checkId: string) => {
    const tell = (fix: Fix) => setFixes((all) => ({ ...all, [checkId]: fix }));
    tell({ state: "under way" });
    try {
      tell({ state: "done", text: await invoke("fix_vulnerability", { checkId }) });
      await setupChecks.runAfterChange();
    } catch (refusal) {
      tell({ state: "refused", text: errorText(refusal) });
    }
  };

  return (
    <section className="section control" id="setup">
      <h2>System Vulnerability Check</h2>
      {error !== null ? (
        <ErrorLine>The check did not run: {error}</ErrorLine>
      ) : result ? (
        <Figures of={result} />
      ) : (
        <p role="status">Asking this computer how it is set up. This takes up to 20 seconds.</p>
      )}
      <button className="button small" disabled={running} onClick={setupChecks.run}>
        {running ? "Checking…" : "Check again"}
      </button>
      {result && (
        <div>
          <Rows checks={result.checks} fixes={fixes} fix={fix} />
          <p className="aside">
            How this computer is set up. Not part of the security score, which counts the protection modules
            running and what has been found.
          </p>
        </div>
      )}
    </section>
  );
}

function Figures({ of: { checks, passed, total_checks: total, critical, warnings } }: { of: SetupResult }) {
  const marks = MARKS.flatMap(([status, mark]) =>
    checks.filter((check) => check.status === status).map(() => mark),
  );
  const open = [critical > 0 && `${showCount(critical)} critical`, counted(warnings, "warning")];
  return (
    <div className="row counted">
      <p>
        <b>
          {showCount(passed)}/{showCount(total)}
        </b>
        Checks passed
      </p>
      <div>
        <Tally marks={marks} />
        {open.filter(Boolean).join(", ")}
      </div>
    </div>
  );
}

interface RowsProps {
  checks: SetupCheck[];
  fixes: Record<string, Fix>;
  fix(id: string): unknown;
}

/** What is open, the worst first. What was just mended keeps its place there. */
function Rows({ checks, fixes, fix }: RowsProps) {
  const isOpen = ({ id, status }: SetupCheck) =>
    status === "Fail" || status === "Warning" || (status === "Pass" && fixes[id] !== undefined);
  const open = checks.filter(isOpen);
  const worstFirst = [
    ...open.filter(({ status }) => status === "Fail"),
    ...open.filter(({ status }) => status !== "Fail"),
  ];
  const others = checks.filter((check) => !isOpen(check));
  const unchecked = others.filter(({ status }) => status === "Unknown").length;
  const passed = others.length - unchecked;
  const more = open.some(({ status }) => status === "Pass") ? " more" : "";
  const hidden = [
    passed > 0 && `${showCount(passed)}${more} passed`,
    unchecked > 0 && `${showCount(unchecked)} not checked`,
  ];
  const row = (check: SetupCheck) => (
    <SetupCheckRow key={check.id} check={check} fix={() => fix(check.id)} fixed={fixes[check.id]} />
  );
  return (
    <>
      <ul>{worstFirst.map(row)}</ul>
      {others.length > 0 && (
        <Folded summary={hidden.filter(Boolean).join(", ")}>
          <ul>{others.map(row)}</ul>
        </Folded>
      )}
    </>
  );
}
