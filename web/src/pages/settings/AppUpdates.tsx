import { cloudService } from "../../core/cloudService";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { NO_NEWER_VERSIONS } from "../../formats/version";
import { DownloadProgress } from "../../parts/DownloadProgress";
import { ErrorText } from "../../parts/ErrorText";
import { SwitchSetting } from "../../parts/SwitchSetting";
import { updates, type UpdatesState } from "../../stores/updates";

/** The program's own update. */
export function AppUpdates() {
  const state = useStore(updates, (all) => all);
  const { status, installError, actionError } = state;
  const version = status?.available?.version;
  const current = status?.current_version || "…";
  const title = status && howItStands(state);
  const purpose = "Keep Quelvane up to date for the latest protection";

  if (!cloudService.get().exists)
    return (
      <section className="section">
        <h2>App Updates</h2>
        <div>
          <div className="setting">{NO_NEWER_VERSIONS}</div>
          <div className="row">
            <span>Installed version</span>
            <span>{current}</span>
          </div>
        </div>
      </section>
    );
  return (
    <section className="section">
      <h2>App Updates</h2>
      <div>
        <div className="setting">
          <span>
            <strong>{title ?? purpose}</strong>
            {title && <small>{purpose}</small>}
            {status?.blocked && <small className="concern">{status.blocked}</small>}
            {status?.not_installed && !installError && (
              <small className="concern">{status.not_installed}</small>
            )}
            <ErrorText>{installError ?? actionError ?? status?.error ?? null}</ErrorText>
          </span>
          <NextStep of={state} />
        </div>
        <div className="row">
          <span>Installed version</span>
          <span>{current}</span>
          <Link className="link" to="/whats-new">
            What's new
          </Link>
        </div>
        <div className="row">
          <span>Latest version</span>
          <span>{version ?? (status?.phase === "up_to_date" ? current : "—")}</span>
        </div>
        <div className="row">
          <span>Last checked</span>
          <span>{status?.last_checked_at ? showDateAndTime(status.last_checked_at) : "Not yet"}</span>
        </div>
        <SwitchSetting
          name="Update automatically"
          on={status?.auto_check ?? true}
          change={updates.setAutoCheck}
        >
          <small>
            Checks a few minutes after start, then every 6 hours, and{" "}
            {status?.service_updates
              ? "installs new versions by itself once this window is closed or minimised. Protection pauses for a few seconds."
              : "downloads new versions by itself."}
          </small>
        </SwitchSetting>
      </div>
    </section>
  );
}

function howItStands({ status }: UpdatesState): string | null {
  const version = status?.available?.version;
  switch (status?.phase) {
    case "up_to_date":
      return "You're on the latest version";
    case "available":
      return `Version ${version} is available`;
    case "downloading":
      return `Downloading ${version}…`;
    case "ready":
      return `Version ${version} is downloaded and verified. Restart to install it.`;
    default:
      return null;
  }
}

/** The banner has the same step in colour. */
function NextStep({ of: { status, installing } }: { of: UpdatesState }) {
  switch (status?.blocked ? "idle" : status?.phase) {
    case "available":
      return (
        <button className="button small" onClick={updates.download}>
          Download &amp; install
        </button>
      );
    case "downloading":
      return <DownloadProgress percent={status?.progress ?? 0} />;
    case "ready":
      return (
        <button className="button small" disabled={installing} onClick={updates.install}>
          {installing ? "Restarting…" : "Restart & update"}
        </button>
      );
    case "idle":
    case "up_to_date":
    case "error":
    case "checking":
      return (
        <button className="button small" disabled={status?.phase === "checking"} onClick={updates.check}>
          {status?.phase === "checking" ? "Checking…" : "Check for updates"}
        </button>
      );
    default:
      return null;
  }
}
