const WIDTHS = ["62%", "48%", "55%", "40%"];

/** Grey bars where the first rows will stand. Where it is known how many come, each bar is as high as a row. */
export function Skeleton({ rows }: { rows?: number }) {
  return (
    <div className={rows ? "rows" : undefined} aria-busy="true">
      {Array.from({ length: rows ?? 3 }, (_, at) => (
        <div key={at} className="skeleton" style={{ width: WIDTHS[at % WIDTHS.length] }} />
      ))}
    </div>
  );
}
