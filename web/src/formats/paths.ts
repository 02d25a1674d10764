const SEPARATORS = /[/\\]/;
/** Each folder and the name, with the separator before it. */
const PARTS = /[/\\]*[^/\\]+|[/\\]+$/g;
const RIGHT_TO_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u;

/** The name of the file or folder that a path leads to. */
export function nameOf(path: string): string {
  return path.split(SEPARATORS).pop() || path;
}

/** The folder that holds it; empty for a mere name. */
export function folderOf(path: string): string {
  const nameAt = path.length - nameOf(path).length;
  // The first separator is a folder of its own.
  return path.slice(0, nameAt <= 1 ? nameAt : nameAt - 1);
}

/** Whether a path is that folder or lies in it, as the core compares them: each letter's case counts. */
export function liesIn(path: string, folder: string): boolean {
  return `${path}/`.startsWith(folder.endsWith("/") ? folder : `${folder}/`);
}

/** What tells a found file from the others: its path, as another scan gives it a new id. Where the path has a "�", which
 * the core writes for whatever in a name is no text, it may stand for several files; then it is the id. */
export function fileKey({ id, path }: { id: string; path: string }): string {
  return path.includes("\uFFFD") ? id : path;
}

/** A path's folders and its name as they are shown. Each must be isolated from the others: Arabic and Hebrew ones
 * would change places. */
export function partsOf(path: string): string[] {
  return showHidden(path).match(PARTS) ?? [];
}

/** A name or path within a sentence. One that reads from right to left leaves the words around it in their places. */
export function showName(text: string): string {
  if (!RIGHT_TO_LEFT.test(text)) return showHidden(text);
  return partsOf(text)
    .map((part) => `\u2066${part}\u2069`)
    .join("");
}

/** Makes characters visible that would hide or turn what stands beside them: "cod.exe" must not read "exe.doc". */
function showHidden(text: string): string {
  return text.replace(
    /[\p{Bidi_Control}\p{Control}]/gu,
    (hidden) => `‹U+${hidden.codePointAt(0)!.toString(16).toUpperCase().padStart(4, "0")}›`,
  );
}
