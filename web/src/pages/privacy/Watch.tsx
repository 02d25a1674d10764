import type { BreachStatus } from "../../core/features/breaches";
import { useStore } from "../../core/store";
import { readDate, showDateAndTime } from "../../formats/dates";
import { Dated } from "../../parts/Dated";
import { ErrorText } from "../../parts/ErrorText";
import type { createBreachWatch } from "../../stores/breachWatch";

/** The watch itself: for which address, how old its answer is, and a new check on request. */
export function Watch({ watch }: { watch: ReturnType<typeof createBreachWatch> }) {
  const { status, error, checking, told, refused } = useStore(watch, (state) => state);
  const watched = status?.state === "checked" || status?.state === "waiting";
  const address = status?.email
    ? `Watching ${status.email}, your account's email`
    : "Your account's email, checked against known data breaches";

  if (!status || !watched) {
    return (
      <section className="section">
        <h2>Breach watch</h2>
        <p>{address}</p>
      </section>
    );
  }
  return (
    <section className="section control">
      <h2>Breach watch</h2>
      <p>
        {address}
        {told && <small role="status">{told}</small>}
        {!told && !refused && !status.can_check_now && (
          <small>
            <Dated>{tellWait(status)}</Dated>
          </small>
        )}
        <ErrorText>{refused ?? error}</ErrorText>
        <small>
          <Dated>{tellWatch(status)}</Dated>
        </small>
      </p>
      <button
        className="button small"
        disabled={checking || !status.can_check_now}
        onClick={() => watch.checkNow()}
      >
        {checking ? "Checking…" : "Check now"}
      </button>
    </section>
  );
}

const DAY_MS = 86_400_000;

function tellWait({ checked_at }: BreachStatus): string {
  const again = new Date(readDate(checked_at ?? "").getTime() + DAY_MS);
  return again > new Date()
    ? `Check now can be used once a day. You can check again after ${showDateAndTime(again)}.`
    : "Check now can be used once a day. It will be available again soon.";
}

/** Who supplies the breach data unless the service names somebody else. */
const USUAL_SOURCE = { name: "Have I Been Pwned", url: "https://haveibeenpwned.com" };

function tellWatch({ checked_at, source }: BreachStatus): string {
  const { name, url } = source ?? USUAL_SOURCE;
  const sentences = [
    checked_at && `Last checked ${showDateAndTime(checked_at)}.`,
    "Checked again about every week; a new breach is emailed to you and shown here.",
    "These are breaches that were found and published, not a live search of the dark web.",
    `Breach data: ${name} (${url.replace(/^https?:\/\/|\/$/g, "")}).`,
  ];
  return sentences.filter(Boolean).join(" ");
}
