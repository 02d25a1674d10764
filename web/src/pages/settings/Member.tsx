import { useState } from "react";
import type { FleetStatus } from "../../core/features/fleet";
import { useStore } from "../../core/store";
import { showAge } from "../../formats/dates";
import { membershipOf } from "../../formats/company";
import { Folded } from "../../parts/Folded";
import { fleet, membership } from "../../stores/fleet";
import { LeaveQuestion } from "./LeaveQuestion";

interface Props {
  of: FleetStatus;
  /** Whether a report that people asked for is on its way. */
  reporting: boolean;
  reportNow(): void;
}

/** How this computer stands with the company or workspace that it is in. */
export function Member({ of: status, reporting, reportNow }: Props) {
  const busy = useStore(membership, (state) => state.busy);
  const [leaving, setLeaving] = useState(false);
  const { own, organization, last_report_at, last_error, programs_shared, shared } = status;

  function askToLeave() {
    fleet.set({ refused: null });
    setLeaving(true);
  }

  return (
    <>
      <div className="setting">
        <span>
          <strong>
            {membershipOf(status)}
            {own && organization && ", your own workspace"}
          </strong>
          <small>
            {last_report_at ? `Last report ${showAge(last_report_at)}` : "Sending the first report…"} ·
            reports every 5 minutes
          </small>
          {last_error && <small className="concern">{last_error}</small>}
        </span>
        <button className="button small" disabled={reporting} onClick={reportNow}>
          {reporting ? "Reporting…" : "Report now"}
        </button>
      </div>
      <div className="setting">
        <strong>Installed programs are {programs_shared ? "shared" : "not shared"}</strong>
        <button
          className="button small"
          disabled={busy !== null}
          onClick={() => membership.sharePrograms(!programs_shared)}
        >
          {programs_shared ? "Stop sharing them" : "Share installed programs"}
        </button>
      </div>
      <Folded summary="What is shared?">
        <ul className="points">
          {shared.map((each) => (
            <li key={each}>{each}</li>
          ))}
        </ul>
      </Folded>
      <div className="setting">
        <span>You can leave at any time.</span>
        <button className="button small" disabled={busy !== null} onClick={askToLeave}>
          {own ? "Take this computer out" : "Leave organisation"}
        </button>
      </div>
      {leaving && <LeaveQuestion of={status} close={() => setLeaving(false)} />}
    </>
  );
}
