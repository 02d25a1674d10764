interface Props {
  percent: number;
  paused: boolean;
  /** What it measures. */
  name: string;
}

const MARKS = Array.from({ length: 100 }, (_, mark) => mark);

/** Progress in a hundred marks. */
export function Ruler({ percent, paused, name }: Props) {
  return (
    <div
      className={paused ? "ruler paused" : "ruler"}
      role="progressbar"
      aria-valuenow={percent}
      aria-label={name}
    >
      {MARKS.map((mark) => (
        <i key={mark} className={mark < percent ? "done" : undefined} />
      ))}
    </div>
  );
}
