import { useEffect, useState } from "react";
import { cloudService } from "../core/cloudService";
import { goTo } from "../core/router";
import { useStore } from "../core/store";
import { Dialog } from "../parts/Dialog";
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
  const hasNotes = cloudService.get().exists;
  const mustAsk = isDue && hasNotes && !status?.whats_new_notes && releases === null;
  useEffect(() => {
    if (mustAsk) void updates.fetchReleases();
  }, [mustAsk]);
  if (!status || !isDue) return null;

  const close = () => {
    setClosedFor(from);
    void updates.dismissWhatsNew();
  };
  const version = status.current_version;
  const title = `Updated to version ${version}`;
  const gotIt = (
    <button className="button primary" data-first onClick={close}>
      Got it
    </button>
  );
  if (!hasNotes)
    return (
      <Dialog title={title} about={<p>from {from}</p>} onDismiss={close}>
        <div className="actions">{gotIt}</div>
      </Dialog>
    );
  const notes = status.whats_new_notes ?? releases?.find((release) => release.version === version)?.notes;
  return (
    <LongDialog
      title={title}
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
          {gotIt}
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
