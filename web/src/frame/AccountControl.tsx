import { useEffect, useState, type ReactNode } from "react";
import type { UserProfile } from "../core/features/signIn";
import { useStore } from "../core/store";
import { whileVisible } from "../core/whileVisible";
import { ErrorText } from "../parts/ErrorText";
import { firstClick } from "../parts/firstClick";
import { Menu } from "../parts/Menu";
import { account } from "../stores/account";

const LOOK_AGAIN_EVERY_MS = 300_000;
const ENDS_WITH_PROGRAM =
  "This sign-in ends when Quelvane quits: this account's Keychain could not keep it. Sign in again after the next start.";

/** Who is signed in, at the end of the title bar, and the way in and out. */
export function AccountControl() {
  const { checked, loading, user, error, endIsKnown } = useStore(account, (state) => state);
  useEffect(() => whileVisible(account.check, LOOK_AGAIN_EVERY_MS), []);

  if (!checked) return null;
  if (loading) return <WaitingForBrowser />;
  return (
    <span className="opener">
      {user ? (
        <SignedIn user={user} />
      ) : (
        <button className="account" onClick={firstClick(account.signIn)}>
          Sign In
        </button>
      )}
      {error ? (
        <Told close={() => account.set({ error: null })}>
          <ErrorText>{error}</ErrorText>
        </Told>
      ) : (
        user?.ends_with_program &&
        !endIsKnown && (
          <Told close={() => account.set({ endIsKnown: true })}>
            <span role="status">{ENDS_WITH_PROGRAM}</span>
          </Told>
        )
      )}
    </span>
  );
}

function WaitingForBrowser() {
  return (
    <span className="signing-in" role="status">
      <span className="spinner" />
      Continue in your browser
      <button className="account" onClick={firstClick(account.cancelSignIn)}>
        Cancel
      </button>
    </span>
  );
}

function SignedIn({ user }: { user: UserProfile }) {
  const { name, email, provider, ends_with_program } = user;
  const choices = [
    { label: "Manage or delete account", choose: account.manage },
    { label: "Sign Out", choose: account.signOut },
  ];
  const about = (
    <span className="about">
      <b>{name}</b>
      <span>{email}</span>
      {provider && <small>via {provider.charAt(0).toUpperCase() + provider.slice(1)}</small>}
      {ends_with_program && <small>Signed in until Quelvane quits</small>}
    </span>
  );
  return (
    <Menu of={name || email} className="account" choices={choices} about={about}>
      <Picture key={user.avatar} user={user} />
      <span className="first-name">{words(name)[0] ?? email}</span>
    </Menu>
  );
}

function Picture({ user }: { user: UserProfile }) {
  const [failed, setFailed] = useState(user.avatar === "");
  if (!failed) {
    return (
      <img
        className="avatar"
        src={user.avatar}
        alt=""
        referrerPolicy="no-referrer"
        onError={() => setFailed(true)}
      />
    );
  }
  const initials = words(user.name)
    .slice(0, 2)
    .map((word) => String.fromCodePoint(word.codePointAt(0)!));
  return (
    <span className="avatar" aria-hidden="true">
      {initials.join("").toUpperCase()}
    </span>
  );
}

function words(name: string) {
  return name.split(/\s+/).filter((word) => word !== "");
}

/** What came of a sign-in. It stays: people may still be in their browser. Escape closes it before it does anything
 * else, such as stopping a scan. */
function Told({ close, children }: { close(): void; children: ReactNode }) {
  useEffect(() => {
    function press(event: KeyboardEvent) {
      if (event.key !== "Escape") return;
      event.stopPropagation();
      close();
    }
    document.addEventListener("keydown", press);
    return () => document.removeEventListener("keydown", press);
  }, [close]);
  return (
    <span className="menu told">
      {children}
      <button onClick={close}>Close</button>
    </span>
  );
}
