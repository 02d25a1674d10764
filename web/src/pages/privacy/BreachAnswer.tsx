import { useEffect, useState, type ReactNode } from "react";
import type { Breach } from "../../core/features/breaches";
import { useStore } from "../../core/store";
import { showDay } from "../../formats/dates";
import { counted } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ErrorLine } from "../../parts/ErrorText";
import { account } from "../../stores/account";
import type { createBreachWatch } from "../../stores/breachWatch";

const QUESTION = "Is your email in a data breach?";

/** The answer to the question that people come with, and the breaches that hold their address. */
export function BreachAnswer({ watch }: { watch: ReturnType<typeof createBreachWatch> }) {
  const { status, error } = useStore(watch, (state) => state);
  const { user, checked } = useStore(account, (state) => state);

  const signedOut = (
    <Lead>
      <SignIn />
    </Lead>
  );
  if (checked && !user) return signedOut;
  if (!status && error) return <Failed error={error} again={watch.fetch} />;
  if (!status) return <Reading />;
  switch (status.state) {
    case "signed_out":
      return signedOut;
    case "off":
      return <Lead>Breach watch is not switched on yet.</Lead>;
    case "no_email":
      return <Lead>Your account's email address has not been verified, so it is not watched.</Lead>;
    case "waiting":
      return (
        <Lead answer="Waiting for its first check">
          That happens within the hour; open this page again to see it.
        </Lead>
      );
    case "checked":
      return status.breaches.length > 0 ? (
        <Found breaches={status.breaches} />
      ) : (
        <Lead answer="Not found in any known data breach" />
      );
    default:
      return (
        <Lead>
          Quelvane's server answered in a way this version of the app does not show yet. Updating Quelvane
          will show it.
        </Lead>
      );
  }
}

/** Without an answer the question itself leads. */
function Lead({ answer, children }: { answer?: string; children?: ReactNode }) {
  return (
    <header className="lead">
      <div>
        <h1>
          {answer ? (
            <>
              <small>{QUESTION}</small> {answer}
            </>
          ) : (
            QUESTION
          )}
        </h1>
        {children && <p>{children}</p>}
      </div>
    </header>
  );
}

function SignIn() {
  const loading = useStore(account, (state) => state.loading);
  return (
    <>
      <button className="word link" disabled={loading} onClick={account.signIn}>
        Sign in
      </button>{" "}
      to have Quelvane watch your email address for data breaches.
    </>
  );
}

function Failed({ error, again }: { error: string; again(): unknown }) {
  return (
    <header className="lead">
      <div>
        <h1>{QUESTION}</h1>
        <ErrorLine>{error}</ErrorLine>
        <div className="actions">
          <button className="button" onClick={() => again()}>
            Try again
          </button>
        </div>
      </div>
    </header>
  );
}

const PATIENCE_MS = 10_000;

function Reading() {
  const [long, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <Lead>
      Reading your breach watch…
      {long &&
        " Still waiting for Quelvane's server. If it has not answered within 30 seconds, this says why, and you can try again."}
    </Lead>
  );
}

function Found({ breaches }: { breaches: Breach[] }) {
  return (
    <>
      <Lead answer={`Found in ${counted(breaches.length, "known data breach", "known data breaches")}`}>
        Change your password on {breaches.length === 1 ? "that site" : "each site"}, and anywhere you used the
        same password.
      </Lead>
      <ul>
        {breaches.map((breach, at) => (
          <BreachRecord key={at} breach={breach} />
        ))}
      </ul>
    </>
  );
}

function BreachRecord({ breach: { id, date, domain, exposed, description } }: { breach: Breach }) {
  return (
    <li className="record breach">
      <div>
        {date && (
          <>
            Breached <time>{showDay(date)}</time>
          </>
        )}
      </div>
      <div>
        <strong>{showName(id)}</strong>
        {domain && ` (${showName(domain)})`}
        {exposed.length > 0 && <small>Exposed: {exposed.map(showName).join(", ")}</small>}
        {description && (
          <small className="cut" title={description}>
            {description}
          </small>
        )}
      </div>
    </li>
  );
}
