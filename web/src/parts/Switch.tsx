interface Props {
  /** What it turns on and off; left out where its label says so. */
  name?: string;
  on: boolean;
  change(on: boolean): void;
  disabled?: boolean;
}

/** Turns something on and off. A row that does nothing else is a SwitchSetting. */
export function Switch({ name, on, change, disabled }: Props) {
  return (
    <input
      type="checkbox"
      role="switch"
      className="switch"
      aria-label={name}
      checked={on}
      disabled={disabled}
      onChange={(event) => change(event.target.checked)}
    />
  );
}
