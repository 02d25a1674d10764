import { useEffect, useRef } from "react";
import { whileVisible } from "../../core/whileVisible";
import { ErrorText } from "../../parts/ErrorText";
import { account } from "../../stores/account";
import { fleet, membership } from "../../stores/fleet";
import { useStore } from "../../stores/store";
import { JoinOrganisation } from "./JoinOrganisation";
import { Member } from "./Member";

const ASK_EVERY_MS = 10_000;
const ASK_FOR_FIRST_REPORT_EVERY_MS = 1000;

/** Which company or workspace this computer reports to, and the ways in and out. */
export function Organisation() {
  const { value: status, refused } = useStore(fleet, (state) => state);
  const person = useStore(account, (state) => state.user?.user_id);
  const reporting = status?.enrolled === true && !status.last_report_at && !status.last_error;
  const askEvery = reporting ? ASK_FOR_FIRST_REPORT_EVERY_MS : ASK_EVERY_MS;
  useEffect(() => whileVisible(fleet.fetch, askEvery), [askEvery]);
  useEffect(() => void membership.look(), [person]);
  const section = useRef<HTMLElement>(null);
  const shown = useRef(refused);
  useEffect(() => {
    // It stands below all else, often below what the window shows. One from before moves nothing.
    if (refused && refused !== shown.current)
      section.current!.querySelector(".error:last-child")?.scrollIntoView({ block: "nearest" });
    shown.current = refused;
  }, [refused]);

  return (
    <section className="section" id="organisation" ref={section}>
      <h2>Organisation</h2>
      <div>
        {!status && <p>Checking whether this computer is in a workspace…</p>}
        {status && (status.enrolled ? <Member of={status} /> : <JoinOrganisation of={status} />)}
        <ErrorText>{refused}</ErrorText>
      </div>
    </section>
  );
}
