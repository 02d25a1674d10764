const SEPARATORS = /[/\\]/;
const KEPT_CHARACTERS = 12;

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

/** Makes characters visible that would hide or turn what stands beside them: "cod.exe" must not read "exe.doc". */
export function showName(text: string): string {
  return text.replace(
    /[\p{Bidi_Control}\p{Control}]/gu,
    (hidden) => `‹U+${hidden.codePointAt(0)!.toString(16).toUpperCase().padStart(4, "0")}›`,
  );
}

/** What may give way when room is short, and the end that stays: the last folder, or the end of a name. */
export function splitForRoom(text: string): [string, string] {
  const last = nameOf(text);
  if (last !== text) return [text.slice(0, -last.length - 1), text.slice(-last.length - 1)];
  const characters = [...text];
  return [characters.slice(0, -KEPT_CHARACTERS).join(""), characters.slice(-KEPT_CHARACTERS).join("")];
}
