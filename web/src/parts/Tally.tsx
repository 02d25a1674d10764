/** Empty for what is neither well nor open, such as a check that could not be made. */
export type Mark = "done" | "warning" | "critical" | "";

/** A mark for each of a few things, coloured while it is open. Whoever uses it says the numbers in words. */
export function Tally({ marks }: { marks: Mark[] }) {
  return (
    <div className="tally" aria-hidden="true">
      {marks.map((mark, at) => (
        <i key={at} className={mark} />
      ))}
    </div>
  );
}
