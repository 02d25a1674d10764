import { useState, type FormEvent } from "react";
import type { FleetStatus, Invitation } from "../../core/features/fleet";
import { useStore } from "../../core/store";
import { showName } from "../../formats/paths";
import { FieldSetting } from "../../parts/FieldSetting";
import { Folded } from "../../parts/Folded";
import { account } from "../../stores/account";
import { membership } from "../../stores/fleet";

/** The two ways into a company or workspace: an invitation, and a key. */
export function JoinOrganisation({ of: { shared, last_error } }: { of: FleetStatus }) {
  const { invitation, busy } = useStore(membership, (state) => state);
  const [key, setKey] = useState("");
  const typed = key.trim() !== "";

  async function join(event: FormEvent) {
    event.preventDefault();
    if (await membership.enroll(key)) setKey("");
  }

  return (
    <>
      {invitation ? <Invited to={invitation} /> : <NotInvited />}
      {last_error && <p className="concern">{last_error}</p>}
      <form onSubmit={join}>
        <FieldSetting
          name="Enrollment key"
          hint="Paste the enrollment key or your personal code."
          className=""
          size={26}
          spellCheck={false}
          autoComplete="off"
          value={key}
          onChange={({ target }) => setKey(target.value)}
        >
          <button className="button" disabled={!typed || busy !== null}>
            {busy === "enrolling" ? "Joining…" : "Join"}
          </button>
        </FieldSetting>
      </form>
      <WhatJoiningShares items={shared} inSight={typed || invitation !== null} />
    </>
  );
}

function Invited({ to: { organization, own } }: { to: Invitation }) {
  const busy = useStore(membership, (state) => state.busy);
  const name = showName(organization);
  const [join, joining] = own ? ["Add this computer", "Adding…"] : [`Join ${name}`, "Joining…"];
  return (
    <div className="setting">
      <span>
        <strong>{name}</strong> {own ? "is your own workspace" : "invited your account"}
      </span>
      <button className="button small" disabled={busy !== null} onClick={membership.accept}>
        {busy === "accepting" ? joining : join}
      </button>
    </div>
  );
}

function NotInvited() {
  const { user, loading } = useStore(account, (state) => state);
  if (user) {
    return (
      <p>
        Nothing to join for {user.email || "this account"} yet. Ask whoever manages your company's console to
        add you on its People page, then come back here, or paste the code they send you.
      </p>
    );
  }
  return (
    <div className="setting">
      <span>
        A work computer? Sign in with your work account: if your company added you, Quelvane offers to join it
        here, with no code to paste.
      </span>
      <button className="button small" disabled={loading} onClick={account.signIn}>
        {loading ? "Signing in…" : "Sign in"}
      </button>
    </div>
  );
}

/** Opens by itself when somebody is about to join: nobody does without having it in sight. */
function WhatJoiningShares({ items, inSight }: { items: string[]; inSight: boolean }) {
  function toggled(list: HTMLDetailsElement) {
    // It opens below the key, which may be the last thing that the window shows.
    const isHere = list.parentElement!.contains(document.activeElement);
    if (list.open && isHere) list.scrollIntoView({ block: "nearest" });
  }

  return (
    <Folded
      summary="Joining shares this with the people who manage the workspace:"
      opens={inSight}
      toggled={toggled}
    >
      <ul className="points">
        {items.map((each) => (
          <li key={each}>{each}</li>
        ))}
      </ul>
      <p>
        Never your files, browsing, messages or anything else. You can leave at any time. Those who manage it
        can also ask Quelvane on this computer to run a scan or its security checks, mark an alert reviewed,
        or quarantine a file it flagged.
      </p>
    </Folded>
  );
}
