import { useId, type ReactNode } from "react";
import { Choice } from "./Choice";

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
export function ChoiceSetting<Value extends string>({ name, label, children, ...choice }: Props<Value>) {
  const id = useId();
  return (
    <div className="setting">
      <span>
        <strong id={id}>{name}</strong>
        {children}
      </span>
      <Choice name={label} labelledBy={label === undefined ? id : undefined} {...choice} />
    </div>
  );
}
