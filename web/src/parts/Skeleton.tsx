/** Grey bars where the first rows will stand. */
export function Skeleton() {
  return (
    <div aria-busy="true">
      <div className="skeleton" style={{ width: "62%" }} />
      <div className="skeleton" style={{ width: "48%" }} />
      <div className="skeleton" style={{ width: "55%" }} />
    </div>
  );
}
