import type { ReactNode } from "react";
import type { Breach } from "../../core/features/breaches";
import { useStore } from "../../core/store";
import { ErrorText } from "../../parts/ErrorText";
import type { createBreachWatch } from "../../stores/breachWatch";
import { settings } from "../../stores/settings";

/** The setting that keeps what somebody has ticked, and which breaches they knew then. */
const KEY = "breach_steps_done";

interface Done {
  user: string;
  breaches: string[];
  steps: string[];
}

interface Props {
  watch: ReturnType<typeof createBreachWatch>;
  userId: string;
  breaches: Breach[];
}

/** What to do after a breach, to be ticked off. Another breach begins it anew. */
export function Steps({ watch, userId, breaches }: Props) {
  const twoFactor = useStore(watch, (state) => state.twoFactor);
  const stored = useStore(settings, (state) => state.settings[KEY]);
  const error = useStore(settings, (state) => (state.errorKey === KEY ? state.error : null));
  const ids = breaches.map(({ id }) => id);
  const steps = readSteps(stored, userId, ids);

  function step(name: string, label: string, more?: ReactNode) {
    const byItself = name === "two-factor" && twoFactor === true;
    const tick = (done: boolean) => {
      const others = steps.filter((each) => each !== name);
      const all: Done = {
        user: userId,
        breaches: ids,
        steps: done ? [...others, name] : others,
      };
      void settings.change(KEY, JSON.stringify(all));
    };
    return (
      <label className="setting">
        <input
          type="checkbox"
          className="tick"
          disabled={byItself}
          checked={byItself || steps.includes(name)}
          onChange={(event) => tick(event.target.checked)}
        />
        <span>
          <strong>{label}</strong>
          {more}
        </span>
      </label>
    );
  }

  return (
    <section className="section">
      <h2>What to do</h2>
      <div>
        {step("sites", breaches.length === 1 ? "A new password on that site" : "A new password on each site")}
        {step("elsewhere", "A new password anywhere you used the old one")}
        {step(
          "two-factor",
          "Two-factor authentication",
          typeof twoFactor === "boolean" && (
            <small>{twoFactor ? "On" : "Not yet on"} for your Quelvane account</small>
          ),
        )}
        <ErrorText>{error}</ErrorText>
      </div>
    </section>
  );
}

function readSteps(stored: string | undefined, user: string, breaches: string[]): string[] {
  try {
    const done = JSON.parse(stored ?? "") as Done;
    const known = done.user === user && breaches.every((id) => done.breaches.includes(id));
    return known ? done.steps.map(String) : [];
  } catch {
    return []; // nothing was ticked yet
  }
}
