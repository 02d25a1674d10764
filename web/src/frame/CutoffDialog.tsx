import { useEffect, useId, useState, type FormEvent } from "react";
import { invoke } from "../core/call";
import type { NetworkCutoff } from "../core/features/networkCutoff";
import { useStore } from "../core/store";
import { isDate, showDateAndTime, showTime } from "../formats/dates";
import { showName } from "../formats/paths";
import { ErrorText } from "../parts/ErrorText";
import { LongDialog } from "../parts/LongDialog";
import { networkCutoff } from "../stores/networkCutoff";

interface Props {
  status: NetworkCutoff;
  company: string;
  close(): void;
}

/** Whom to call, why it happened, and where a release code goes. */
export function CutoffDialog({ status, company, close }: Props) {
  const { since, by, contact, reason, trial, ends_at: end } = status;
  const person = by ? showName(by) : "your administrator";
  return (
    <LongDialog
      title="This computer is cut off from the network"
      control={
        <button className="button small" onClick={close}>
          Close
        </button>
      }
      about={
        <>
          {company} cut this computer off the network
          {since && (
            <>
              {" on "}
              <time>{showDateAndTime(since)}</time>
            </>
          )}{" "}
          to keep it safe. It cannot reach the internet or other computers until it is given back. Quelvane
          can still reach your company's console.
        </>
      }
      below={<ReleaseForm waitUntil={status.wait_until} />}
      onDismiss={close}
    >
      <p>
        <strong>What to do:</strong> call or message {person} from your phone or another computer. You can
        keep working on the files on this computer.
      </p>
      <div className="row">
        <span>Cut off by</span>
        <span>
          {person}
          {contact && ` (${showName(contact)})`}
        </span>
      </div>
      <div className="row">
        <span>Why</span>
        <span>{reason ? showName(reason) : "No reason was given."}</span>
      </div>
      {trial && (
        <p>
          This is a trial. It ends by itself{end && ` at ${timeOf(end)}`}, or with the code KIWI-KIWI-KIWI.
        </p>
      )}
    </LongDialog>
  );
}

const timeOf = (text: string) => (isDate(text) ? showTime(text) : "");

function ReleaseForm({ waitUntil }: { waitUntil?: string | null }) {
  const id = useId();
  const refused = useStore(networkCutoff, (state) => state.refused);
  const [code, setCode] = useState("");
  const [isChecking, setChecking] = useState(false);
  // What was said to an earlier code is no news when the dialog opens again.
  useEffect(() => networkCutoff.set({ refused: null }), []);

  const mustWait = !!waitUntil && new Date(waitUntil).getTime() > Date.now();
  const canSend = !mustWait && !isChecking && code.replace(/[\s-]/g, "").length === 12;
  async function send(event: FormEvent) {
    event.preventDefault();
    if (!canSend) return;
    setChecking(true);
    if (await networkCutoff.change(() => invoke("release_network_cutoff", { code }))) setCode("");
    setChecking(false);
  }

  return (
    <form onSubmit={send}>
      <label htmlFor={id}>
        <strong>Have a release code?</strong>
        <small>Your administrator can read you one if the console cannot reach this computer.</small>
      </label>
      <div className="actions">
        <input
          id={id}
          className="field code"
          maxLength={20}
          placeholder="XXXX-XXXX-XXXX"
          autoComplete="off"
          spellCheck={false}
          disabled={mustWait}
          aria-invalid={refused !== null}
          value={code}
          onChange={(event) => setCode(event.target.value)}
        />
        <button className="button" disabled={!canSend}>
          {isChecking ? "Checking…" : "Give the network back"}
        </button>
      </div>
      {mustWait && <small>Too many wrong codes. Try again after {timeOf(waitUntil)}.</small>}
      <ErrorText>{refused}</ErrorText>
    </form>
  );
}
