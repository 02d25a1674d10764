import type { ModuleCoverage, ModuleStatus } from "../../core/features/protection";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { showDate } from "../../formats/dates";
import { counted } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { Switch } from "../../parts/Switch";
import { UncheckedFolders } from "../../parts/UncheckedFolders";
import { protection } from "../../stores/protection";

interface Props {
  module: ModuleStatus;
  /** Absent before it has come. */
  coverage?: ModuleCoverage;
}

/** A module of the protection: what it does, what it found, and its switch. */
export function Module({ module: { id, name, enabled, status, note }, coverage }: Props) {
  const error = useStore(protection, (state) => (state.errorOf === id ? state.error : null));
  const failed = status === "error";
  const problem = failed ? (note ?? "It is on, but does not run.") : null;
  return (
    <section className="section control">
      <h2>
        {name}
        {coverage && <Alerts of={coverage} />}
      </h2>
      <p>
        {coverage?.how}
        {coverage && <small>{coverage.watches.map(showName).join(", ")}</small>}
        {id === "realtime" && <UncheckedFolders />}
        {note && !failed && <small>{note}</small>}
        <ErrorText>{error ?? problem}</ErrorText>
      </p>
      <span className="actions">
        {failed && (
          <button className="button small" onClick={() => protection.turnOn(id)}>
            Start again
          </button>
        )}
        <Switch name={name} on={enabled} change={() => protection.toggleModule(id)} />
      </span>
    </section>
  );
}

function Alerts({ of: { alerts, last_alert } }: { of: ModuleCoverage }) {
  return (
    <small>
      {alerts === 0 ? (
        "No alerts"
      ) : (
        <Link className="link" to="/quarantine">
          {counted(alerts, "alert")}
        </Link>
      )}
      {last_alert && (
        <>
          , last <time>{showDate(last_alert)}</time>
        </>
      )}
    </small>
  );
}
