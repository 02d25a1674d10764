import { useId, type KeyboardEvent } from "react";

interface Props<Value extends string> {
  /** What is chosen, or the id of the element that says so. */
  name?: string;
  labelledBy?: string;
  /** Each choice and how it is called. */
  choices: Record<Value, string>;
  value: Value;
  change(value: Value): void;
  disabled?: boolean;
}

/** A few choices side by side, of which one holds. */
export function Choice<Value extends string>({
  name,
  labelledBy,
  choices,
  value,
  change,
  disabled,
}: Props<Value>) {
  const group = useId();
  return (
    <span
      className="choice"
      role="radiogroup"
      aria-label={name}
      aria-labelledby={labelledBy}
      onKeyUp={showFocus}
    >
      {(Object.keys(choices) as Value[]).map((each) => (
        <label key={each}>
          <input
            type="radio"
            name={group}
            checked={each === value}
            disabled={disabled}
            onChange={() => change(each)}
          />
          {choices[each]}
        </label>
      ))}
    </span>
  );
}

/** When an arrow key goes from one choice to the next, the web view takes it for a click and shows no focus. */
function showFocus({ key, target }: KeyboardEvent) {
  if (!key.startsWith("Arrow")) return;
  (target as HTMLElement).blur();
  (target as HTMLElement).focus();
}
