import type { SoftwareCheck } from "../../core/features/software";
import { showDateAndTime } from "../../formats/dates";
import { showCount } from "../../formats/numbers";
import { ErrorLine } from "../../parts/ErrorText";
import { PageHead } from "../../parts/PageHead";
import { AppLists } from "./AppLists";
import { mayUpdate } from "./apps";
import { CloseDialog } from "./CloseDialog";
import { tellCheckTime, tellCounts, tellUnavailable } from "./sentences";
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
      {check && !check.unavailable && <AppLists check={check} state={state} actions={actions} />}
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
  return (
    <PageHead name="Software Updates" news={news} actions={<Buttons state={state} actions={actions} />}>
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
    </PageHead>
  );
}

function Buttons({ state, actions }: Props) {
  const count = state.view?.check?.apps.filter((app) => mayUpdate(app, true)).length ?? 0;
  const checking = state.checking || state.view?.checking;
  return (
    <>
      {count > 0 && (
        <button className="button primary" disabled={state.busy !== null} onClick={actions.updateAll}>
          {state.busy === ALL && <span className="spinner" aria-hidden="true" />}
          Update all ({count})
        </button>
      )}
      <button className="button" disabled={checking} onClick={actions.check}>
        {checking ? "Checking…" : "Check now"}
      </button>
    </>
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
