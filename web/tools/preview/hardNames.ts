const FAMILY = "👩‍👩‍👧‍👦";

/** Folders, and beginnings of names, that are hard to show. */
const HARD = [
  [
    "Documents/Correspondence with the Northern Counties Association of Independent Bookbinders",
    "Minutes of the extraordinary general meeting of 14 November, second corrected draft, ",
  ],
  ["مستندات/تقارير السنة الماضية", "التقرير النهائي عن أعمال الصيانة في المبنى القديم "],
  [`Pictures/${FAMILY} Summer 🏖️`, `${FAMILY}🧑🏽‍🚀🏴‍☠️`.repeat(14)],
  ["מסמכים/חשבוניות", "חשבונית "],
  ["Downloads", "a".repeat(140)],
];
const given = new Map<string, string>();

/** An answer in which each path below the home folder has another folder and a longer name, with its old ending. */
export function withHardNames<Answer>(answer: Answer): Answer {
  return JSON.parse(JSON.stringify(answer ?? null), (_, value) =>
    typeof value === "string" && value.startsWith("/Users/rosa/") ? harder(value) : value,
  );
}

function harder(path: string): string {
  if (!given.has(path)) {
    const [folder, beginning] = HARD[given.size % HARD.length]!;
    given.set(path, `/Users/rosa/${folder}/${beginning}${path.split("/").pop()}`);
  }
  return given.get(path)!;
}
