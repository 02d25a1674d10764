import { useEffect, useState } from "react";
import type { IntegrityReport } from "../../core/features/protection";
import { useStore } from "../../core/store";
import { showCount } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ErrorLine } from "../../parts/ErrorText";
import { FilePath } from "../../parts/FilePath";
import { integrity } from "../../stores/integrity";

const WHAT_TO_DO =
  "If you have just updated Quelvane, quit it and open it again. If not, install it again.";

/** Whether the program's own files are as they were installed. */
export function Integrity() {
  const { value: report, error } = useStore(integrity, (state) => state);
  const [checking, setChecking] = useState(true);
  const verify = async () => {
    setChecking(true);
    await integrity.fetch();
    setChecking(false);
  };
  useEffect(() => void verify(), []);

  return (
    <section className="section control">
      <h2>Self-Protection & Integrity</h2>
      {error !== null ? (
        <ErrorLine>The check did not run: {error}</ErrorLine>
      ) : report ? (
        <Outcome of={report} />
      ) : (
        <p>Checking Quelvane's program files…</p>
      )}
      <button className="button small" disabled={checking} onClick={verify}>
        {checking ? "Checking…" : "Verify"}
      </button>
      {error === null && report && report.total > 0 && (
        <ul>
          {report.checks.map(({ file, status }) => (
            <li key={file} className="setting">
              <FilePath>{file}</FilePath>
              <span>{status}</span>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

function Outcome({ of: { total, passed, failed, suspicious_processes: watchers } }: { of: IntegrityReport }) {
  return (
    <p>
      {total === 0 ? (
        <>
          <strong>No program files are fingerprinted yet, so nothing was checked.</strong>
          <small>They are fingerprinted when this version starts; restart Quelvane.</small>
        </>
      ) : (
        <>
          <strong className={failed > 0 ? "error" : undefined}>
            {failed > 0 ? "Program files changed" : "Program files unchanged"}
          </strong>
          <small>
            {showCount(passed)} of {showCount(total)} files match their fingerprints
            {failed > 0 && `. ${showCount(failed)} changed or missing. ${WHAT_TO_DO}`}
          </small>
        </>
      )}
      {watchers.length > 0 && (
        <small>
          Programs that can inspect or change other programs are running. Fine if you started them:{" "}
          {watchers.map(showName).join(", ")}
        </small>
      )}
    </p>
  );
}
