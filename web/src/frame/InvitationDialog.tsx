import { useEffect, useState } from "react";
import type { Invitation } from "../core/features/fleet";
import { useStore } from "../core/store";
import { showName } from "../formats/paths";
import { ErrorLine } from "../parts/ErrorText";
import { LongDialog } from "../parts/LongDialog";
import { account } from "../stores/account";
import { fleet, membership } from "../stores/fleet";

const ASK_AGAIN_MS = 3000;
const ASK_AT_MOST = 10;

/** Asks over every page whether this computer joins the company or workspace that the signed-in account was added to. */
export function InvitationDialog() {
  const person = useStore(account, (state) => (state.isAuthenticated ? state.user!.user_id : null));
  const status = useStore(fleet, (state) => state.value);
  const invitation = useStore(membership, (state) => state.invitation);
  /** Put away without an answer, until the program's next start. */
  const [putOff, setPutOff] = useState<string | null>(null);

  useEffect(() => {
    if (person === null) return;
    void membership.look();
    return askUntilKnown();
  }, [person]);

  if (person === null || !status || status.enrolled) return null;
  if (!invitation || invitation.declined || !invitation.prompt) return null;
  if (invitation.organization === putOff) return null;
  return (
    <Question of={invitation} shared={status.shared} putOff={() => setPutOff(invitation.organization)} />
  );
}

/** Asks how this computer stands, and again while nobody knows. */
function askUntilKnown(): () => void {
  let asked = 0;
  let timer: ReturnType<typeof setTimeout>;
  let stopped = false;
  async function ask() {
    await fleet.fetch();
    if (!stopped && !fleet.get().value && ++asked < ASK_AT_MOST) timer = setTimeout(ask, ASK_AGAIN_MS);
  }
  void ask();
  return () => {
    stopped = true;
    clearTimeout(timer);
  };
}

function Question({ of, shared, putOff }: { of: Invitation; shared: string[]; putOff(): void }) {
  const busy = useStore(membership, (state) => state.busy);
  const refused = useStore(fleet, (state) => state.refused);
  const name = showName(of.organization);
  const words = of.own ? ownWorkspace(name) : company(name);
  // A key that was refused before has nothing to do with this.
  useEffect(() => fleet.set({ refused: null }), []);
  return (
    <LongDialog
      title={words.title}
      about={words.about}
      onDismiss={() => busy || putOff()}
      below={
        <>
          <p>
            Never your files, browsing, messages or anything else. {words.administrators} can also ask
            Quelvane on this computer to run a scan, mark an alert reviewed, or quarantine a file it flagged.{" "}
            {words.advice} "Not on this computer".
          </p>
          <ErrorLine>{refused}</ErrorLine>
          <div className="actions">
            <button className="button" disabled={busy !== null} onClick={membership.decline}>
              Not on this computer
            </button>
            <button className="button primary" disabled={busy !== null} onClick={membership.accept}>
              {busy === "accepting" ? words.joining : words.join}
            </button>
          </div>
        </>
      }
    >
      <p>
        <strong>{words.lead}</strong>
      </p>
      <ul className="points">
        {shared.map((each) => (
          <li key={each}>{each}</li>
        ))}
      </ul>
    </LongDialog>
  );
}

const ownWorkspace = (name: string) => ({
  title: `Add this computer to ${name}?`,
  about: "It is your own workspace: you see this computer there, with the people you share it with.",
  lead: "Adding it shows this there, to you and to them:",
  administrators: "Those you let act on it",
  advice:
    "You can leave again at any time, in Settings. If this is a work computer of someone else's, choose",
  join: "Add this computer",
  joining: "Adding…",
});

const company = (name: string) => ({
  title: `${name} invited you`,
  about: `Join this computer to ${name}'s console?`,
  lead: `Joining shares this with ${name}'s administrators:`,
  administrators: "Its administrators",
  advice: "If this is your own computer, not your work one, choose",
  join: `Join ${name}`,
  joining: "Joining…",
});
