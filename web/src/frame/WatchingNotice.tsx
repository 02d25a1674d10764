import { useState } from "react";
import { useStore } from "../core/store";
import { showCompany } from "../formats/company";
import { ErrorLine } from "../parts/ErrorText";
import { LongDialog } from "../parts/LongDialog";
import { fleet, membership } from "../stores/fleet";

/** Tells once that the console sees the What's Watching page from now on. Nothing of it is sent before. */
export function WatchingNotice() {
  const { value: status, refused } = useStore(fleet, (state) => state);
  const busy = useStore(membership, (state) => state.busy);
  /** Until the program's next start: nobody should be held up when the answer can't be kept. */
  const [putOff, setPutOff] = useState(false);
  if (!status?.enrolled || status.watching_told !== false || putOff) return null;

  const organization = showCompany(status);
  return (
    <LongDialog
      title={`${organization} now sees What's Watching`}
      onDismiss={() => setPutOff(true)}
      below={
        <>
          <ErrorLine>{refused}</ErrorLine>
          <div className="actions">
            <button
              className="button primary"
              data-first
              disabled={busy !== null}
              onClick={membership.noteRead}
            >
              OK
            </button>
          </div>
        </>
      }
    >
      <p>
        {organization}'s plan includes What's Watching, so it sees this computer's What's Watching page: what
        on this computer can see what is done online or control it (proxies, certificates, browser policies
        and extensions, remote-access and monitoring programs, who manages it), the verdict on each and
        whether you marked it known here, and what removed programs left behind.
      </p>
      <p>
        Never what you do online, and not Quelvane's own line. It is sent from when you press OK. Settings →
        Organisation lists everything this computer shares.
      </p>
    </LongDialog>
  );
}
