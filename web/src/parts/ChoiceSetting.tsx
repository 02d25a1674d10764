import { useId, type KeyboardEvent, type ReactNode } from "react";

interface Props<Value extends string> {
  name: string;
  /** What is chosen, where the name alone does not say it. */
  label?: string;
  /** Each choice and how it is called. */
  choices: Record<Value, string>;
  value: Value;
  change(value: Value): void;
  disabled?: boolean;
  /** Why it could not be changed. */
  children?: ReactNode;
}

/** A row with a few choices, of which one holds. */
export function ChoiceSetting<Value extends string>({
  name,
  label,
  choices,
  value,
  change,
  disabled,
  children,
}: Props<Value>) {
  const id = useId();
  return (
    <div className="setting">
      <span>
        <strong id={id}>{name}</strong>
        {children}
      </span>
      <span
        className="choice"
        role="radiogroup"
        aria-label={label}
        aria-labelledby={label === undefined ? id : undefined}
        onKeyUp={showFocus}
      >
        {(Object.keys(choices) as Value[]).map((each) => (
          <label key={each}>
            <input
              type="radio"
              name={id}
              checked={each === value}
              disabled={disabled}
              onChange={() => change(each)}
            />
            {choices[each]}
          </label>
        ))}
      </span>
    </div>
  );
}

/** When an arrow key goes from one choice to the next, the web view takes it for a click and shows no focus. */
function showFocus({ key, target }: KeyboardEvent) {
  if (!key.startsWith("Arrow")) return;
  (target as HTMLElement).blur();
  (target as HTMLElement).focus();
}
