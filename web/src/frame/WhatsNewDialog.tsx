import { useEffect, useState } from "react";
import { goTo } from "../core/router";
import { useStore } from "../core/store";
import { ErrorText } from "../parts/ErrorText";
import { LongDialog } from "../parts/LongDialog";
import { ReleaseNotes } from "../parts/ReleaseNotes";
import { updates } from "../stores/updates";

/** After an update: what has changed. */
export function WhatsNewDialog() {
  const status = useStore(updates, (state) => state.status);
  const releases = useStore(updates, (state) => state.releases);
  const failed = useStore(updates, (state) => state.releasesError);
  const [closedFor, setClosedFor] = useState<string | null>(null);

  const from = status?.whats_new_from ?? null;
  const isDue = from !== null && from !== closedFor;
  const mustAsk = isDue && !status?.whats_new_notes && releases === null;
  useEffect(() => {
    if (mustAsk) void updates.fetchReleases();
  }, [mustAsk]);
  if (!status || !isDue) return null;

  const close = () => {
    setClosedFor(from);
    void updates.dismissWhatsNew();
  };
  const version = status.current_version;
  const notes = status.whats_new_notes ?? releases?.find((release) => release.version === version)?.notes;
  return (
    <LongDialog
      title={`Updated to version ${version}`}
      about={`from ${from}`}
      onDismiss={close}
      below={
        <div className="actions">
          <button
            className="button"
            onClick={() => {
              close();
              goTo("/whats-new");
            }}
          >
            All releases
          </button>
          <button className="button primary" data-first onClick={close}>
            Got it
          </button>
        </div>
      }
    >
      {notes ? (
        <ReleaseNotes text={notes} />
      ) : releases === null && failed === null ? (
        <p>Loading what changed…</p>
      ) : (
        <>
          <p>The list of changes could not be loaded right now. You can see it later under What's new.</p>
          <ErrorText>{failed}</ErrorText>
        </>
      )}
    </LongDialog>
  );
}
