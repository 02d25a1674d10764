import type { ReactNode } from "react";
import { Switch } from "./Switch";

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
      <Switch name={name} on={on} change={change} />
    </label>
  );
}
