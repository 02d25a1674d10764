import { useEffect } from "react";
import { invoke } from "../../core/call";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { Answered } from "../../parts/Answered";
import { ErrorText } from "../../parts/ErrorText";
import { useOpening } from "../../parts/useOpening";
import { firewall } from "../../stores/firewall";

/** Whoever changed it in System Settings comes back to this page. */
const ASK_EVERY_MS = 5000;
const HOW = "On a Mac, turn the firewall on or off in System Settings → Network → Firewall.";

/** Whether the firewall is on. The system switches it, so the page leads there. */
export default function FirewallPage() {
  const answer = useStore(firewall, (state) => state);
  useEffect(() => whileVisible(firewall.fetch, ASK_EVERY_MS), []);
  // What could not be read any more is not claimed.
  const status = answer.error === null ? answer.value : null;
  const isOff = status && !(status.domain_enabled && status.private_enabled && status.public_enabled);

  const settings = useOpening(() => invoke("open_mac_settings", { page: "firewall" }));

  return (
    <div className={answer.value || answer.error !== null ? "page" : "page late"}>
      {isOff ? (
        <header className="lead">
          <div>
            <h1>The macOS firewall is off</h1>
            <p>{HOW}</p>
            <ErrorText>{settings.error}</ErrorText>
            <div className="actions">
              <button className="button primary" onClick={settings.open}>
                Open System Settings
              </button>
            </div>
          </div>
        </header>
      ) : (
        <header className="title">
          <h1>Firewall</h1>
          {status && <p>The macOS firewall is on.</p>}
          {!status && answer.error === null && <div className="skeleton" aria-busy="true" />}
        </header>
      )}
      {answer.error !== null && (
        <section className="section">
          <h2>State</h2>
          <Answered answer={{ ...answer, value: null }} fetch={firewall.fetch}>
            {() => null}
          </Answered>
        </section>
      )}
      {!isOff && (
        <section className="section control">
          <h2>Change it</h2>
          <p>
            {HOW}
            <ErrorText>{settings.error}</ErrorText>
          </p>
          <button className="button small" onClick={settings.open}>
            Open System Settings
          </button>
        </section>
      )}
      <section className="section">
        <h2>Not on this Mac</h2>
        <p>Firewall rules and active connections</p>
      </section>
    </div>
  );
}
