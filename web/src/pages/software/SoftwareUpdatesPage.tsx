import { useId, useState, type ReactNode } from "react";
import type { App, AppStatus, SoftwareCheck } from "../../core/features/software";
import { showDateAndTime } from "../../formats/dates";
import { showCount } from "../../formats/numbers";
import { ErrorLine } from "../../parts/ErrorText";
import { Icon } from "../../parts/Icon";
import { LongList } from "../../parts/LongList";
import { AppRecord, SettledApp } from "./AppRecord";
import { CloseDialog } from "./CloseDialog";
import { keyOf, mayUpdate, tellCheckTime, tellCounts, tellUnavailable } from "./tell";
import { ALL, useSoftwareUpdates, type SoftwareActions, type SoftwareState } from "./useSoftwareUpdates";

interface Props {
  state: SoftwareState;
  actions: SoftwareActions;
}

/** Which of the other programs have a newer version. */
export default function SoftwareUpdatesPage() {
  const [state, actions] = useSoftwareUpdates();
  const check = state.view?.check ?? null;
  return (
    <div className="page">
      <Head state={state} actions={actions} />
      {check && !check.unavailable && <Apps check={check} state={state} actions={actions} />}
      <p className="fine">
        {check && !check.unavailable && <FoundHow check={check} />}
        Which apps on this computer have a newer version, as Windows' package manager (winget) sees it.
        Quelvane can update the apps whose publisher it knows. It checks each installer before it runs, and
        never closes an app for you.
      </p>
      {state.toClose.length > 0 && (
        <CloseDialog requests={state.toClose} later={actions.closeLater} closed={actions.closedNow} />
      )}
    </div>
  );
}

function Head({ state, actions }: Props) {
  const check = state.view?.check ?? null;
  const { news, rest } = check && !check.unavailable ? tellCounts(check) : { news: null, rest: [] };
  const sentences = check && !check.unavailable ? [...rest, tellCheckTime(check.checked_at)] : [];
  const told = (
    <>
      {sentences.length > 0 && <p>{sentences.join(". ")}.</p>}
      {check?.unavailable && (
        <>
          <p>{tellUnavailable(check.unavailable)}</p>
          <p className="quiet">{tellCheckTime(check.checked_at)}.</p>
        </>
      )}
      {state.view && !check && <NeverChecked state={state} />}
      <LastFailed state={state} />
      {state.error && <ErrorLine>{state.error}</ErrorLine>}
    </>
  );
  if (!news) {
    return (
      <header className="title control">
        <div>
          <h1>Software Updates</h1>
          {told}
        </div>
        <Buttons state={state} actions={actions} />
      </header>
    );
  }
  return (
    <header className="lead">
      <div>
        <h1>
          <small>Software Updates</small> {news}
        </h1>
        {told}
        <Buttons state={state} actions={actions} />
      </div>
    </header>
  );
}

function Buttons({ state, actions }: Props) {
  const count = state.view?.check?.apps.filter((app) => mayUpdate(app, true)).length ?? 0;
  const checking = state.checking || state.view?.checking;
  return (
    <div className="actions">
      {count > 0 && (
        <button className="button primary" disabled={state.busy !== null} onClick={actions.updateAll}>
          {state.busy === ALL && <span className="spinner" aria-hidden="true" />}
          Update all ({count})
        </button>
      )}
      <button className="button" disabled={checking} onClick={actions.check}>
        {checking ? "Checking…" : "Check now"}
      </button>
    </div>
  );
}

function NeverChecked({ state }: { state: SoftwareState }) {
  const checking = state.checking || state.view?.checking;
  return (
    <p>
      {checking ? "Asking this computer. The first check takes up to a minute." : "No check has run yet."}
    </p>
  );
}

function LastFailed({ state: { view } }: { state: SoftwareState }) {
  if (!view?.failed) return null;
  const { checked_at, unavailable } = view.failed;
  return (
    <p className="concern">
      The check at {showDateAndTime(checked_at)} did not finish
      {unavailable && `: ${tellUnavailable(unavailable)}`}.
      {view.check && " The list below is from before it."}
    </p>
  );
}

function FoundHow({ check: { store_apps, winget } }: { check: SoftwareCheck }) {
  return (
    <>
      {store_apps > 0 &&
        `${showCount(store_apps)} Microsoft Store apps and other Windows packages are not listed: Windows updates them. `}
      Quelvane updates itself: see Settings.
      {winget && ` Read with winget ${winget}.`}
      <br />
    </>
  );
}

function Apps({ check, state, actions }: Props & { check: SoftwareCheck }) {
  const of = (status: AppStatus) => check.apps.filter((app) => app.status === status && !app.ignored);
  const record = (app: App) => <AppRecord app={app} state={state} actions={actions} />;
  const settled = (app: App) => <SettledApp app={app} state={state} actions={actions} />;
  return (
    <>
      <Open title="Security updates" apps={of("security_update")} row={record}>
        The version installed has a known security problem, which a newer version fixes. Update these first.
      </Open>
      <Open title="Not supported anymore" apps={of("end_of_life")} row={record}>
        Its publisher no longer fixes this version's problems. Move to a version that is still supported.
      </Open>
      <Open title="Can be updated" apps={of("update_available")} row={record} always />
      <Open title="Newer version from the publisher" apps={of("newer_from_publisher")} row={record}>
        A newer version exists, but not as the kind of installer this one came from, so winget cannot put it
        in place. Get it from the publisher's site.
      </Open>
      <section className="section nameless">
        <div>
          <Folded title="Ignored" apps={check.apps.filter((app) => app.ignored)} row={settled}>
            You chose to ignore these versions. They come back when a newer version is out. An ignored
            security update still leaves the problem in place.
          </Folded>
          <Folded title="Up to date" apps={of("up_to_date")} row={settled}>
            winget has nothing newer for these.
          </Folded>
          <Folded title="Not known" apps={of("not_known")} row={settled}>
            winget does not know these apps, or cannot read their version, so they are not counted as up to
            date.
          </Folded>
        </div>
      </section>
    </>
  );
}

interface ListProps {
  title: string;
  apps: App[];
  row(app: App): ReactNode;
  /** What there is to know of them. */
  children?: ReactNode;
}

function Open({ title, apps, row, always, children }: ListProps & { always?: boolean }) {
  const id = useId();
  if (apps.length === 0 && !always) return null;
  return (
    <>
      <header className="group">
        <h2 id={id}>
          {title} <span className="quiet">({showCount(apps.length)})</span>
        </h2>
      </header>
      {children && <p className="aside">{children}</p>}
      {apps.length === 0 ? (
        <p className="quiet">Nothing to update.</p>
      ) : (
        <List apps={apps} row={row} rowHeight={59} labelledBy={id} />
      )}
    </>
  );
}

function Folded({ title, apps, row, children }: ListProps) {
  const [open, setOpen] = useState(false);
  if (apps.length === 0) return null;
  return (
    <details className="more" open={open} onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary className="row">
        <Icon name="right" />
        <span>
          {title} <span className="quiet">({showCount(apps.length)})</span>
        </span>
        <span />
        <span>{open ? "Hide" : "Show"}</span>
      </summary>
      {open && (
        <>
          <p>{children}</p>
          <List apps={apps} row={row} rowHeight={50} />
        </>
      )}
    </details>
  );
}

interface LongProps {
  apps: App[];
  row(app: App): ReactNode;
  rowHeight: number;
  labelledBy?: string;
}

/** One program may be installed twice: for everybody, and for one person. */
function List({ apps, row, ...rest }: LongProps) {
  return (
    <LongList {...rest} items={apps.map((app) => ({ id: keyOf(app), app }))} row={({ app }) => row(app)} />
  );
}
