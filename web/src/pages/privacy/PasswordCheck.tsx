import { useRef, useState, type FormEvent, type ReactNode } from "react";
import { errorText, invoke } from "../../core/call";
import { counted } from "../../formats/numbers";
import { useInSight } from "../../parts/useInSight";

/** Whether a password stands in known breaches. It works for everybody, signed in or not. */
export function PasswordCheck() {
  const [password, setPassword] = useState("");
  const [answer, setAnswer] = useState<ReactNode>(null);
  const [checking, setChecking] = useState(false);
  /** Counts the changes of the field: an answer is about what stood there. */
  const changes = useRef(0);
  const form = useInSight<HTMLFormElement>(answer);

  function type(text: string) {
    changes.current++;
    setPassword(text);
    setAnswer(null);
    setChecking(false);
  }

  async function check(event: FormEvent) {
    event.preventDefault();
    const asked = changes.current;
    setChecking(true);
    setAnswer(null);
    const told = await ask(password);
    if (asked !== changes.current) return;
    setAnswer(told);
    setChecking(false);
  }

  return (
    <section className="section">
      <h2>Has my password leaked?</h2>
      <form className="setting" ref={form} onSubmit={check}>
        <span role="status">
          {answer ??
            "Your password stays on this computer: only 5 of the 40 digits of its fingerprint are sent."}
        </span>
        <span className="actions">
          <input
            className="field"
            size={18}
            type="password"
            autoComplete="off"
            aria-label="Password to check"
            placeholder="Type a password"
            value={password}
            onChange={(event) => type(event.target.value)}
          />
          <button className="button" disabled={password === "" || checking}>
            {checking ? "Checking…" : "Check"}
          </button>
        </span>
      </form>
    </section>
  );
}

async function ask(passwordValue: string): Promise<ReactNode> {
  try {
    const { breached, count } = await invoke("check_password_breach", {
      passwordValue,
    });
    if (!breached) {
      return "Not found in known breaches. That does not make it strong — use a long, unique password for each site.";
    }
    return (
      <>
        <strong className="error">
          This password appears {counted(count, "time")} in known breaches.
        </strong>{" "}
        Stop using it, and change it everywhere you used it.
      </>
    );
  } catch (error) {
    return `The check did not finish, so this says nothing either way: ${errorText(error)}`;
  }
}
