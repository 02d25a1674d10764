interface Props {
  percent: number;
  paused?: boolean;
  /** Fifty marks, one for every two percent. */
  short?: boolean;
  /** What it measures. */
  name: string;
}

/** Progress in a hundred marks. */
export function Ruler({ percent, paused = false, short = false, name }: Props) {
  const marks = short ? 50 : 100;
  return (
    <div
      className={["ruler", short && "short", paused && "paused"].filter(Boolean).join(" ")}
      role="progressbar"
      aria-valuenow={percent}
      aria-label={name}
    >
      {Array.from({ length: marks }, (_, mark) => (
        <i key={mark} className={mark * 100 < percent * marks ? "done" : undefined} />
      ))}
    </div>
  );
}
