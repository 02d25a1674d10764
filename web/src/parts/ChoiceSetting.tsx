import { useId, type KeyboardEvent, type ReactNode } from "react";

interface Props<Value extends string> {
  name: string;
  /** Each choice and how it is called. */
  choices: Record<Value, string>;
  value: Value;
  change(value: Value): void;
  /** Why it could not be changed. */
  children?: ReactNode;
}

/** A row with a few choices, of which one holds. */
export function ChoiceSetting<Value extends string>({
  name,
  choices,
  value,
  change,
  children,
}: Props<Value>) {
  const id = useId();
  return (
    <div className="setting">
      <span>
        <strong id={id}>{name}</strong>
        {children}
      </span>
      <span className="choice" role="radiogroup" aria-labelledby={id} onKeyUp={showFocus}>
        {(Object.keys(choices) as Value[]).map((each) => (
          <label key={each}>
            <input type="radio" name={id} checked={each === value} onChange={() => change(each)} />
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
