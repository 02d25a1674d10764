import { useEffect, useState } from "react";
import { platform } from "../../core/platform";
import type { UninstallLockState } from "../../core/features/uninstallLock";
import { useStore } from "../../core/store";
import { Skeleton } from "../../parts/Skeleton";
import { uninstallLock } from "../../stores/uninstallLock";
import { ForgottenPassword, NewPassword, TurnPasswordOff } from "./UninstallPasswordForms";

const WHAT_FOR = "Asked for before Quelvane can be removed. Updates never ask for it.";
const SYSTEMS = { macos: "macOS", linux: "Linux" };

/** The password that is asked for before the program is removed. */
export function UninstallPassword() {
  const { value, error } = useStore(uninstallLock, (state) => state);
  useEffect(() => void uninstallLock.fetch(), []);
  const lock = error === null && value?.available ? value : null;
  return (
    <section className="section">
      <h2>
        Uninstall password
        {lock && <small>{lock.on ? "On" : "Off"}</small>}
      </h2>
      {value === null && error === null ? (
        <Skeleton />
      ) : lock === null ? (
        <NotAvailable />
      ) : lock.managed ? (
        <p>
          Your company set this password, and only its owner can change it, in the company console.
          <small>{WHAT_FOR}</small>
        </p>
      ) : (
        <Own lock={lock} />
      )}
    </section>
  );
}

function NotAvailable() {
  const os = useStore(platform, (state) => state.os);
  return (
    <p>
      {os === "windows"
        ? "Not available right now: it needs Quelvane's background service, which is not running on this computer."
        : `Not on ${SYSTEMS[os]} yet: it needs Quelvane's background service, which only Windows has for now.`}
      <small>{WHAT_FOR}</small>
    </p>
  );
}

const FORMS = { set: NewPassword, change: NewPassword, turnOff: TurnPasswordOff, forgot: ForgottenPassword };

/** What people can do about their own password, and what they just did. */
function Own({ lock: { on } }: { lock: UninstallLockState }) {
  const [open, setOpen] = useState<keyof typeof FORMS | null>(null);
  const [done, setDone] = useState<string | null>(null);

  function show(form: keyof typeof FORMS) {
    setDone(null);
    setOpen(form);
  }
  function close(done: string | null) {
    setDone(done);
    setOpen(null);
  }

  if (open) {
    const Form = FORMS[open];
    return (
      <div>
        <div className="setting">
          <span>{WHAT_FOR}</span>
        </div>
        <Form isChange={open === "change"} close={close} />
      </div>
    );
  }
  return (
    <div>
      <div role="status">{done && <div className="setting">{done}</div>}</div>
      <div className="setting">
        <span>
          {on ? WHAT_FOR : "Off. Anyone with administrator permission on this computer can remove Quelvane."}
          {!on && <small>{WHAT_FOR}</small>}
        </span>
        <span className="actions">
          {on ? (
            <>
              <button className="button small" onClick={() => show("change")}>
                Change
              </button>
              <button className="button small" onClick={() => show("turnOff")}>
                Turn off
              </button>
              <button className="button small" onClick={() => show("forgot")}>
                Forgot it?
              </button>
            </>
          ) : (
            <button className="button small" onClick={() => show("set")}>
              Set a password
            </button>
          )}
        </span>
      </div>
    </div>
  );
}
