import { invoke } from "../../core/call";
import type { CheckAnswer, WebProtectionStatus, WebProtectionView } from "../../core/features/webProtection";
import { useStore } from "../../core/store";
import { showCompany } from "../../formats/company";
import { Icon } from "../../parts/Icon";
import { Notice } from "../../parts/Notice";
import { Switch } from "../../parts/Switch";
import { fleet } from "../../stores/fleet";
import { CHECKED, tellState } from "./sentences";
import type { Act } from "./WebProtectionPage";

interface Props {
  status: WebProtectionStatus;
  goesPast: WebProtectionView["goes_past"];
  /** What is being done. */
  busy: string | null;
  checked: CheckAnswer | null;
  check(): unknown;
  turn(on: boolean): unknown;
  act: Act;
}

/** The switch, what it does now, and two ways to prove it. */
export function StopScamSites({ status, goesPast, busy, checked, check, turn, act }: Props) {
  const { state, word, more } = tellState(status);
  const company = useStore(fleet, ({ value }) => showCompany(value));
  const isChanging = busy === "switch";

  return (
    <section className="section control">
      <h2>Stop scam sites</h2>
      <div>
        <p className={state === "not working" ? "signed warning" : undefined}>
          {state === "not working" && <Icon name="warning" />}
          <strong>{word}.</strong> {more}
          {status.company !== null && (
            <small>
              {company} turned it {status.company ? "on" : "off"} for its laptops, so it is changed in its
              console, not here.
            </small>
          )}
          {isChanging && (
            <small>This computer asks for an administrator. After that it can take a few seconds.</small>
          )}
        </p>
      </div>
      {isChanging ? (
        <span className="spinner" role="status" aria-label="Changing it" />
      ) : (
        <Switch
          name="Web Protection"
          on={status.mode === "on"}
          change={turn}
          disabled={busy !== null || status.company !== null}
        />
      )}
      {state === "on" && (
        <div className="below">
          <div className="actions">
            <button className="button small" disabled={busy !== null} onClick={check}>
              {busy === "check" ? "Checking…" : "Check that it works"}
            </button>
            <button
              className="button small"
              disabled={busy !== null}
              onClick={() => act("test", () => invoke("open_web_test_site"))}
            >
              Open the test site
            </button>{" "}
            <small className="quiet">It must not open</small>
          </div>
          {checked && <Checked answer={checked} />}
          {goesPast.length > 0 && <GoesPast browsers={goesPast} />}
        </div>
      )}
    </section>
  );
}

const SIGNS = { works: "good", passed: "critical", offline: "" } as const;

function Checked({ answer }: { answer: CheckAnswer }) {
  return (
    <p className={`signed ${SIGNS[answer]}`} role="status">
      <Icon name={answer === "works" ? "check" : answer === "passed" ? "warning" : "offline"} />
      {CHECKED[answer]}
    </p>
  );
}

/** Browsers that were told to look sites up by themselves. */
function GoesPast({ browsers }: { browsers: WebProtectionView["goes_past"] }) {
  return (
    <Notice tone="warning" isLong>
      <strong>{browsers.map(({ browser }) => browser).join(" and ")} may not be covered</strong>
      <small>
        A secure DNS provider was chosen in{" "}
        {browsers.length === 1
          ? "its settings, so it can look sites up by itself"
          : "their settings, so they can look sites up by themselves"}
        , not through the system. To be sure it is covered, turn that off there (“Use secure DNS” or “DNS over
        HTTPS”):
      </small>
      {browsers.map(({ browser, settings }) => (
        <small key={browser}>
          {browser}: type {settings} in its address bar
        </small>
      ))}
    </Notice>
  );
}
