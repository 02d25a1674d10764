/** How things stand, as the page's address asks. core.ts and the files in answers/ say what it can ask. */
export const asked = new URLSearchParams(location.search);

const HOUR = 3600e3;
export const hoursAgo = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString();

/** The rows of a list: none with &list=empty, 10,000 with &list=long. */
export function many<Row>(rows: Row[]): Row[] {
  const list = asked.get("list");
  if (list === "empty") return [];
  if (list !== "long") return rows;
  return Array.from({ length: 10_000 }, (_, at) => ({ ...rows[at % rows.length]!, id: `row-${at}` }));
}

export function remove(from: { id: string }[], id: string) {
  const at = from.findIndex((each) => each.id === id);
  if (at >= 0) from.splice(at, 1);
}
