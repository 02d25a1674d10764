import { useId, type ReactNode } from "react";
import { Choice } from "./Choice";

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
export function ChoiceSetting<Value extends string>({ name, children, ...choice }: Props<Value>) {
  const id = useId();
  return (
    <div className="setting">
      <span>
        <strong id={id}>{name}</strong>
        {children}
      </span>
      <Choice labelledBy={id} {...choice} />
    </div>
  );
}
