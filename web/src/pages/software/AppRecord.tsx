import type { App, UpdateRequest } from "../../core/features/software";
import { showName } from "../../formats/paths";
import { keyOf, mayUpdate, wantsUpdate } from "./apps";
import { STATUS, tellAdvisory, tellHint, tellOwner, tellRequest, tellVersions } from "./sentences";
import { ALL, type SoftwareActions, type SoftwareState } from "./useSoftwareUpdates";

interface Props {
  app: App;
  state: SoftwareState;
  actions: SoftwareActions;
}

/** A program that has a newer version. */
export function AppRecord({ app, state, actions }: Props) {
  const { label, tone } = STATUS[app.status];
  const request = requestOf(app, state);
  const hint = tellHint(app);
  return (
    <div className="record told">
      <div>
        <span className={`severity ${tone}`}>{label}</span>
        <small>{tellVersions(app)}</small>
      </div>
      <div>
        <span className="name">{showName(app.name)}</span> <span className="quiet">{tellOwner(app)}</span>
        {app.advisory && <small>{tellAdvisory(app.advisory)}</small>}
        {request ? <Told request={request} /> : hint && <small className="quiet">{hint}</small>}
      </div>
      <Actions app={app} state={state} actions={actions} />
    </div>
  );
}

/** A program that nothing is to be done about, or that is ignored. */
export function SettledApp({ app, state, actions }: Props) {
  const { label, tone } = STATUS[app.status];
  const about = [tellOwner(app), tellVersions(app)].filter(Boolean).join(" · ");
  const request = requestOf(app, state);
  return (
    <div className="setting">
      <span>
        <strong>{showName(app.name)}</strong>
        <small>{about}</small>
        {app.ignored && app.advisory && <small>{tellAdvisory(app.advisory)}</small>}
        {request && <Told request={request} />}
      </span>
      <span className={`severity ${tone}`}>{label}</span>
      {app.ignored && <Actions app={app} state={state} actions={actions} />}
    </div>
  );
}

function requestOf(app: App, { view }: SoftwareState): UpdateRequest | undefined {
  return view?.updates.find((request) => keyOf(request) === keyOf(app));
}

function Told({ request }: { request: UpdateRequest }) {
  const failed = request.state === "refused" || request.state === "gave_up";
  return (
    <small className={failed ? "error" : "quiet"} role="status">
      {request.state === "running" && <span className="spinner" aria-hidden="true" />}
      {tellRequest(request)}
    </small>
  );
}

const IN_HAND = ["waiting", "running", "waiting_to_close"];

function Actions({ app, state, actions }: Props) {
  const busy = state.busy === ALL || state.busy === keyOf(app);
  const button = (label: string, of: string, act: () => unknown) => (
    <button className="button small" disabled={busy} aria-label={`${of} ${showName(app.name)}`} onClick={act}>
      {label}
    </button>
  );
  if (app.ignored) {
    return (
      <div className="actions">
        {button("Stop ignoring", "Stop ignoring", () => actions.ignore(app, false))}
      </div>
    );
  }
  if (!wantsUpdate(app) || !(app.offer || app.available)) return <div className="actions" />;

  const request = requestOf(app, state)?.state ?? "";
  const inHand = IN_HAND.includes(request);
  const label =
    request === "waiting_to_close"
      ? "Update now"
      : ["gave_up", "refused", "retry_later"].includes(request)
        ? "Try again"
        : "Update";
  return (
    <div className="actions">
      {mayUpdate(app, false) &&
        (!inHand || request === "waiting_to_close") &&
        button(label, "Update", () => actions.update(app))}
      {["waiting", "waiting_to_close", "retry_later"].includes(request) &&
        button("Cancel", "Cancel the update of", () => actions.cancel(app))}
      {!inHand && button("Ignore", "Ignore this version of", () => actions.ignore(app, true))}
    </div>
  );
}
