import type { FleetStatus } from "../../core/features/fleet";
import { useStore } from "../../core/store";
import { companyOf } from "../../formats/company";
import { Dialog } from "../../parts/Dialog";
import { ErrorText } from "../../parts/ErrorText";
import { fleet, membership } from "../../stores/fleet";

/** Stays open while this computer leaves, and says why that failed. */
export function LeaveQuestion({ of, close }: { of: FleetStatus; close(): void }) {
  const busy = useStore(membership, (state) => state.busy);
  const refused = useStore(fleet, (state) => state.refused);

  return (
    <Dialog
      role="alertdialog"
      title={`Leave ${companyOf(of)}?`}
      sign="critical"
      about={
        <p>
          {of.own
            ? "Reports stop at once, and it no longer shows there, to you or the people you share it with. 30 days later it is deleted with what it reported, unless you add it again."
            : "Reports stop at once. Your administrators will see that this laptop left, and 30 days later it is deleted with what it reported, unless it joins again."}
        </p>
      }
      onDismiss={() => busy === null && close()}
    >
      <ErrorText>{refused}</ErrorText>
      <div className="actions">
        <button className="button" disabled={busy !== null} onClick={close}>
          Cancel
        </button>
        <button className="button danger" disabled={busy !== null} onClick={membership.leave}>
          {busy === "leaving" ? "Leaving…" : "Stop sharing and leave"}
        </button>
      </div>
    </Dialog>
  );
}
