/** The search for large files. `drive` is the one that its first button looks through: the drive that people looked
 * at last. */
export function LargeFiles({ drive: _ }: { drive: string | null }) {
  return (
    <section className="section" id="large">
      <h2>Large files</h2>
    </section>
  );
}

/** The search for files with the same content. */
export function DuplicateFiles() {
  return (
    <section className="section" id="duplicates">
      <h2>Duplicate Files</h2>
    </section>
  );
}
