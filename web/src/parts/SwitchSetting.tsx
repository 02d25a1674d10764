import type { ReactNode } from "react";

interface Props {
  name: string;
  on: boolean;
  change(on: boolean): void;
  /** What it does, and why it could not be changed: <small> lines. */
  children?: ReactNode;
}

/** A row that turns something on and off. */
export function SwitchSetting({ name, on, change, children }: Props) {
  return (
    <label className="setting">
      <span>
        <strong>{name}</strong>
        {children}
      </span>
      <input
        type="checkbox"
        role="switch"
        className="switch"
        aria-label={name}
        checked={on}
        onChange={(event) => change(event.target.checked)}
      />
    </label>
  );
}
