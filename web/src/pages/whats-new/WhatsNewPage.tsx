import { useEffect, useRef } from "react";
import { cloudService } from "../../core/cloudService";
import type { ReleaseNote } from "../../core/features/updates";
import { useStore } from "../../core/store";
import { showDate, showDateAndTime } from "../../formats/dates";
import { isNewer, NO_NEWER_VERSIONS } from "../../formats/version";
import { ErrorText } from "../../parts/ErrorText";
import { Notice } from "../../parts/Notice";
import { PageHead } from "../../parts/PageHead";
import { ReleaseNotes } from "../../parts/ReleaseNotes";
import { updates, type UpdatesState } from "../../stores/updates";

export default function WhatsNewPage() {
  if (cloudService.get().exists) return <Releases />;
  return (
    <div className="page">
      <header className="title">
        <h1>What's new</h1>
        <p>{NO_NEWER_VERSIONS}</p>
      </header>
    </div>
  );
}

function Releases() {
  const state = useStore(updates, (all) => all);
  const { status, releases } = state;
  useEffect(() => void updates.fetchReleases(), []);
  useCheckOnOpening(state);

  return (
    <div className="page">
      <PageHead name="What's new" actions={<NextStep of={state} />}>
        <p>
          You have version {status?.current_version || "…"}. <HowItStands of={state} />
        </p>
        {/* The banner says what goes wrong with a version that is there. */}
        {!status?.available && <ErrorText>{state.actionError}</ErrorText>}
      </PageHead>
      <ReleasesError of={state} />
      {releases === null && !state.releasesError && <Line>Loading releases…</Line>}
      {releases?.length === 0 && <Line>No releases have been published through the updater yet.</Line>}
      {releases?.map((release) => (
        <Release key={release.version} release={release} installed={status?.current_version ?? ""} />
      ))}
    </div>
  );
}

const CHECKED_JUST_NOW_MS = 5 * 60_000;

/** Asks for a newer version once, as soon as it is known how things stand, unless that was done just now. */
function useCheckOnOpening({ status }: UpdatesState) {
  const decided = useRef(false);
  useEffect(() => {
    if (!status || decided.current) return;
    decided.current = true;
    const { phase, last_checked_at: last } = status;
    if (phase === "checking" || phase === "downloading" || phase === "ready") return;
    const justNow = last !== null && Date.now() - Date.parse(last) < CHECKED_JUST_NOW_MS;
    if (phase === "error" || phase === "idle" || !justNow) void updates.check();
  }, [status]);
}

function HowItStands({ of: { status, releasesError } }: { of: UpdatesState }) {
  if (!status) return null;
  const { phase, available, last_checked_at: last, auto_check } = status;
  const isUnreached = releasesError?.startsWith("Could not reach") ?? false;
  if (phase === "checking") return "Checking for updates…";
  if (phase === "available" && available) return `Version ${available.version} is available.`;
  if (phase === "error" || (phase === "up_to_date" && isUnreached)) {
    return (
      <span className="concern">
        Could not check for updates just now: Quelvane could not reach its update server.{" "}
        {auto_check ? "It tries again by itself, or use Check for updates." : "Use Check for updates."}
        {phase === "up_to_date" &&
          last &&
          ` It last found this version up to date on ${showDateAndTime(last)}.`}
      </span>
    );
  }
  if (phase === "up_to_date") return `It is the latest${last ? `, as of ${showDateAndTime(last)}` : ""}.`;
  return null;
}

/** The banner has the same step in colour. */
function NextStep({ of: { status, installing } }: { of: UpdatesState }) {
  const phase = status?.phase;
  if (phase === "available" && status?.available && !status.blocked) {
    return (
      <button className="button" onClick={updates.download}>
        Update to {status.available.version}
      </button>
    );
  }
  if (phase === "downloading") {
    return (
      <button className="button" disabled>
        Downloading {status?.progress ?? 0}%
      </button>
    );
  }
  if (phase === "ready") {
    return (
      <button className="button" disabled={installing} onClick={updates.install}>
        {installing ? "Restarting…" : "Restart & update"}
      </button>
    );
  }
  return (
    <button className="button" disabled={phase === "checking"} onClick={updates.check}>
      {phase === "checking" ? "Checking…" : "Check for updates"}
    </button>
  );
}

function ReleasesError({ of }: { of: UpdatesState }) {
  const { releases, releasesLoadedAt, releasesError } = of;
  if (!releasesError) return null;
  return (
    <Notice tone="warning" role="alert">
      {releases && releases.length > 0 && releasesLoadedAt
        ? `Showing the release notes loaded at ${showDateAndTime(releasesLoadedAt)}. Could not check for newer ones.`
        : "The release history could not be loaded."}{" "}
      {releasesError}
    </Notice>
  );
}

function Line({ children }: { children: string }) {
  return (
    <section className="section nameless">
      <div>
        <p>{children}</p>
      </div>
    </section>
  );
}

function Release({ release, installed }: { release: ReleaseNote; installed: string }) {
  const { version, published_at, notes } = release;
  return (
    <section className="section">
      <h2>
        Version {version}
        <small>{showDate(published_at)}</small>
        {version === installed && <small>Installed</small>}
        {installed && isNewer(version, installed) && <small className="link">New</small>}
      </h2>
      <ReleaseNotes text={notes} />
    </section>
  );
}
