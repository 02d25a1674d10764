import { useState } from "react";
import { errorText, invoke, listen } from "../../core/call";
import type { JunkCleaned, JunkSummary } from "../../core/features/cleanup";
import { useStore } from "../../core/store";
import { counted, showSize } from "../../formats/numbers";
import { ErrorLine } from "../../parts/ErrorText";
import { confirmation } from "../../stores/confirmation";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";
import { CleaningDialog, type Cleaning } from "./CleaningDialog";
import { OutcomeNotice } from "./OutcomeNotice";
import { tellJunk, tellJunkLeftAlone, type Outcome } from "./sentences";

/** Old temporary files, caches and logs, and how to be rid of them. */
export function Junk() {
  const checking = useStore(checks.junk, (state) => state.running);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [cleaning, setCleaning] = useState<Cleaning | null>(null);
  const [hidden, setHidden] = useState(false);
  const isCleaning = cleaning !== null && !cleaning.ended;

  async function clean(junk: JunkSummary) {
    if (!(await confirmation.ask(questionOf(junk)))) return;
    setOutcome(null);
    setError(null);
    setHidden(false);
    const totals = { files: junk.total_files, bytes: junk.total_size_bytes };
    setCleaning({ ...totals, progress: null, ended: null });
    const progress = (progress: JunkCleaned) => setCleaning({ ...totals, progress, ended: null });
    const stopListening = listen("junk://progress", progress);
    let ended: Outcome;
    try {
      ended = tellJunk(await invoke("clean_junk", { filePaths: junk.files.map(({ path }) => path) }));
      setOutcome(ended);
    } catch (failure) {
      const detail = `Could not clean the junk files: ${errorText(failure)}`;
      ended = { ok: false, headline: "The clean stopped", detail };
      setError(detail);
    }
    stopListening();
    setCleaning({ ...totals, progress: null, ended });
    void checks.junk.runAfterChange();
  }

  return (
    <>
      <CheckedSection
        title="Junk File Cleaner"
        id="junk"
        check={checks.junk}
        rows={5}
        refresh={() => setOutcome(null)}
      >
        {(junk) => (
          <>
            {outcome && <OutcomeNotice of={outcome} />}
            <ErrorLine>{error}</ErrorLine>
            {junk.categories.length > 0 ? (
              <ul>
                {junk.categories.map(({ name, file_count, folder_count, size_bytes }) => (
                  <li key={name} className="row">
                    <span>{name}</span>
                    <span>
                      {folder_count > 0 && `${counted(folder_count, "folder")}, `}
                      {counted(file_count, "file")}
                    </span>
                    <span>{showSize(size_bytes)}</span>
                  </li>
                ))}
              </ul>
            ) : (
              !outcome && (
                <p>{junk.in_use_files > 0 ? "Nothing that can be cleaned now" : "No junk files found"}</p>
              )
            )}
            {tellJunkLeftAlone(junk).map((note) => (
              <small key={note} className="aside">
                {note}
              </small>
            ))}
            {junk.total_files > 0 && (
              <div className="actions">
                <button
                  className="button small"
                  disabled={isCleaning || checking}
                  onClick={() => clean(junk)}
                >
                  {isCleaning ? "Cleaning…" : `Clean ${showSize(junk.total_size_bytes)}`}
                </button>
              </div>
            )}
          </>
        )}
      </CheckedSection>
      {cleaning && !hidden && <CleaningDialog of={cleaning} close={() => setHidden(true)} />}
    </>
  );
}

function questionOf({ total_files, total_size_bytes }: JunkSummary) {
  const it = total_files === 1 ? "it" : "them";
  return {
    title: `Delete ${counted(total_files, "junk file")} (${showSize(total_size_bytes)})?`,
    body:
      "These temporary files, caches and logs are deleted for good: they do not go to the Recycle Bin. A file that a " +
      "program is still using is left where it is.",
    confirm: `Delete ${it}`,
    cancel: `Keep ${it}`,
    tone: "danger" as const,
  };
}
