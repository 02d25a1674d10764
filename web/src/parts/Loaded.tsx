import type { CSSProperties } from "react";

interface Props {
  /** What is loaded, for who can't see it. */
  name: string;
  percent: number;
}

/** How far a download is. */
export function Loaded({ name, percent }: Props) {
  return (
    <span className="loaded">
      <span
        className="progress"
        role="progressbar"
        aria-label={name}
        aria-valuenow={percent}
        style={{ "--done": `${percent}%` } as CSSProperties}
      />
      {percent}%
    </span>
  );
}
