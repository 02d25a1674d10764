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
/** Paths and names, and what they became. */
const given = new Map<string, string>();

/** An answer in which each path below the home folder has another folder and a longer name, with its old ending. */
export function withHardNames<Answer>(answer: Answer): Answer {
  const withPaths = changeTexts(answer, (text) => (text.startsWith("/Users/rosa/") ? harder(text) : text));
  return changeTexts(withPaths, (text) => given.get(text) ?? text);
}

function changeTexts<Answer>(answer: Answer, change: (text: string) => string): Answer {
  return JSON.parse(JSON.stringify(answer ?? null), (_, value) =>
    typeof value === "string" ? change(value) : value,
  );
}

function harder(path: string): string {
  if (!given.has(path)) {
    const [folder, beginning] = HARD[Math.floor(given.size / 2) % HARD.length]!;
    const name = path.split("/").pop()!;
    given.set(path, `/Users/rosa/${folder}/${beginning}${name}`);
    given.set(name, beginning + name);
  }
  return given.get(path)!;
}
