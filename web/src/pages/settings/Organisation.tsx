import { useEffect, useState } from "react";
import { invoke } from "../../core/call";
import type { FleetStatus } from "../../core/features/fleet";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { ErrorText } from "../../parts/ErrorText";
import { useInSight } from "../../parts/useInSight";
import { account } from "../../stores/account";
import { fleet, membership } from "../../stores/fleet";
import { JoinOrganisation } from "./JoinOrganisation";
import { Member } from "./Member";

const ASK_EVERY_MS = 10_000;
/** While a report is on its way. */
const ASK_FOR_REPORT_EVERY_MS = 1000;
const REPORT_TAKES_MS = 10_000;

/** Which company or workspace this computer reports to, and the ways in and out. */
export function Organisation() {
  const { value: status, refused } = useStore(fleet, (state) => state);
  const person = useStore(account, (state) => state.user?.user_id);
  /** How it stood when people asked for a report that may still be on its way. */
  const [asked, setAsked] = useState<FleetStatus | null>(null);
  const reporting =
    asked !== null && status?.last_report_at === asked.last_report_at && status.last_error === asked.last_error;
  const awaitsFirstReport = status?.enrolled === true && !status.last_report_at && !status.last_error;
  const askEvery = awaitsFirstReport || reporting ? ASK_FOR_REPORT_EVERY_MS : ASK_EVERY_MS;
  useEffect(() => whileVisible(fleet.fetch, askEvery), [askEvery]);
  useEffect(() => void membership.look(), [person]);
  // What was refused on an earlier visit is no news.
  useEffect(() => fleet.set({ refused: null }), []);
  useEffect(() => {
    const timer = setTimeout(() => setAsked(null), REPORT_TAKES_MS);
    return () => clearTimeout(timer);
  }, [asked]);
  const refusal = useInSight<HTMLElement>(refused);

  async function reportNow() {
    setAsked(status);
    if (!(await fleet.change(() => invoke("fleet_report_now")))) setAsked(null);
  }

  return (
    <section className="section" id="organisation">
      <h2>Organisation</h2>
      <div>
        {!status && <p>Checking whether this computer is in a workspace…</p>}
        {status?.enrolled && <Member of={status} reporting={reporting} reportNow={reportNow} />}
        {status && !status.enrolled && <JoinOrganisation of={status} />}
        <ErrorText ref={refusal}>{refused}</ErrorText>
      </div>
    </section>
  );
}
