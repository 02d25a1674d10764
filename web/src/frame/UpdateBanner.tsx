import type { ReactNode } from "react";
import { Link } from "../core/router";
import { useStore } from "../core/store";
import { DownloadProgress } from "../parts/DownloadProgress";
import { ErrorText } from "../parts/ErrorText";
import { Icon } from "../parts/Icon";
import { updates, type UpdatesState } from "../stores/updates";

/** What becomes of a newer version, and the one thing to do about it. */
export function UpdateBanner() {
  const state = useStore(updates, (all) => all);
  const { status, bannerDismissed, installing, installError } = state;
  const version = status?.available?.version;

  if (!version) {
    if (!installError) return null;
    return (
      <Banner actions={<Later>OK</Later>}>
        <span className="error" role="alert">
          {installError}
        </span>
      </Banner>
    );
  }
  switch (status.phase) {
    case "available":
      if (bannerDismissed) return null;
      return (
        <Banner
          actions={
            <>
              <Later>Later</Later>
              {!status.blocked && (
                <button className="button small primary" onClick={updates.download}>
                  Update now
                </button>
              )}
            </>
          }
        >
          Quelvane <strong>{version}</strong> is available.{" "}
          <Link className="link" to="/whats-new">
            What's new
          </Link>
          {status.blocked && <small>{status.blocked}</small>}
          <ErrorText>{whatFailed(state)}</ErrorText>
        </Banner>
      );
    case "downloading":
      return (
        <Banner actions={<DownloadProgress percent={status.progress ?? 0} />}>
          Downloading {version}…<ErrorText>{whatFailed(state)}</ErrorText>
        </Banner>
      );
    case "ready":
      return (
        <Banner
          actions={
            <button className="button small primary" disabled={installing} onClick={updates.install}>
              {installing ? "Restarting…" : "Restart & update"}
            </button>
          }
        >
          <strong>{version}</strong> is downloaded and verified.{" "}
          {status.service_updates && status.auto_check && !status.not_installed
            ? "It installs by itself once you close or minimise this window, or you can restart now."
            : "Restart to finish — protection pauses for the few seconds it takes."}
          <ErrorText>{whatFailed(state)}</ErrorText>
        </Banner>
      );
    default:
      return null;
  }
}

function Banner({ actions, children }: { actions: ReactNode; children: ReactNode }) {
  return (
    <div className="banner">
      <Icon name="software" />
      <p role="status">{children}</p>
      <div className="actions">{actions}</div>
    </div>
  );
}

function Later({ children }: { children: string }) {
  return (
    <button className="button small" onClick={updates.dismissBanner}>
      {children}
    </button>
  );
}

function whatFailed({ status, installError, actionError }: UpdatesState): string | null {
  const failed = status?.phase === "available" ? status.error : null;
  return installError ?? actionError ?? failed ?? status?.not_installed ?? null;
}
