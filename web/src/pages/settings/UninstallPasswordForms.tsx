import { useState, type FormEvent, type ReactNode } from "react";
import { errorText, invoke } from "../../core/call";
import { ErrorText } from "../../parts/ErrorText";
import { FieldSetting } from "../../parts/FieldSetting";
import { account } from "../../stores/account";
import { uninstallLock } from "../../stores/uninstallLock";

const SHORTEST = 8;
const LONGEST = 128;

interface Props {
  /** Whether a password is on already. */
  isChange: boolean;
  /** With what was done; null when nothing was. */
  close(done: string | null): void;
}

/** Sets the password, or changes it. */
export function NewPassword({ isChange, close }: Props) {
  const [current, setCurrent] = useState("");
  const [password, setPassword] = useState("");
  const [again, setAgain] = useState("");

  async function save() {
    if ([...password].length < SHORTEST) throw new Error(`Please use at least ${SHORTEST} characters.`);
    if (password !== again) throw new Error("The two passwords are not the same.");
    await invoke("uninstall_lock_set", { current: isChange ? current : null, new: password });
    return isChange ? "The uninstall password is changed." : "The uninstall password is on.";
  }

  return (
    <LockForm
      note="This computer will ask for administrator permission. If you forget this password, you can turn it off by signing in again to the account you are signed in with now."
      label="Save"
      working="Saving…"
      act={save}
      close={close}
    >
      {isChange && <Password name="Current password" value={current} change={setCurrent} autoFocus />}
      <Password name="New password" value={password} change={setPassword} autoFocus={!isChange} />
      <Password name="New password again" value={again} change={setAgain} />
    </LockForm>
  );
}

export function TurnPasswordOff({ close }: Props) {
  const [current, setCurrent] = useState("");

  async function turnOff() {
    if (current === "") throw new Error("Please enter the current password.");
    await invoke("uninstall_lock_remove", { current });
    return "The uninstall password is off.";
  }

  return (
    <LockForm
      note="This computer will ask for administrator permission."
      label="Turn off"
      working="Turning off…"
      act={turnOff}
      close={close}
    >
      <Password name="Current password" value={current} change={setCurrent} autoFocus />
    </LockForm>
  );
}

/** Whoever signs in to the same account again needs no password. */
export function ForgottenPassword({ close }: Props) {
  async function signIn() {
    try {
      await invoke("uninstall_lock_forgot");
    } finally {
      void account.lookAgain();
    }
    return "The uninstall password is off.";
  }

  return (
    <LockForm
      note="Sign in again in your browser, to the account that was signed in when the password was set. You need the internet for this. This computer will then ask for administrator permission, and the password is turned off."
      label="Sign in and turn it off"
      working="Waiting for the browser…"
      act={signIn}
      close={close}
    />
  );
}

interface LockFormProps {
  note: string;
  label: string;
  working: string;
  /** Gives what was done, and fails with why it was not. */
  act(): Promise<string>;
  close: Props["close"];
  children?: ReactNode;
}

/** Stays open, with the reason, until it has succeeded. */
function LockForm({ note, label, working, act, close, children }: LockFormProps) {
  const [isWorking, setWorking] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (isWorking) return;
    setWorking(true);
    setError(null);
    try {
      const done = await act();
      await uninstallLock.fetch();
      close(done);
    } catch (error) {
      setError(errorText(error));
      setWorking(false);
    }
  }

  return (
    <form onSubmit={submit}>
      {children}
      <div className="setting">
        <span>
          <small>{note}</small>
          <ErrorText>{error}</ErrorText>
        </span>
        <span className="actions">
          <button type="button" className="button" disabled={isWorking} onClick={() => close(null)}>
            Cancel
          </button>
          <button className="button primary" disabled={isWorking}>
            {isWorking ? working : label}
          </button>
        </span>
      </div>
    </form>
  );
}

interface PasswordProps {
  name: string;
  value: string;
  change(value: string): void;
  autoFocus?: boolean;
}

function Password({ change, ...field }: PasswordProps) {
  return (
    <FieldSetting
      type="password"
      maxLength={LONGEST}
      autoComplete="off"
      onChange={({ target }) => change(target.value)}
      {...field}
    />
  );
}
