/** Stands in for a page whose feature does not exist yet. */
export function UnbuiltPage({ title }: { title: string }) {
  return (
    <div className="page">
      <header className="title">
        <h1>{title}</h1>
        <p>This page is not built yet.</p>
      </header>
    </div>
  );
}
