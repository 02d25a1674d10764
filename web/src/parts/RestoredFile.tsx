import { useEffect } from "react";
import { useStore } from "../core/store";
import { folderOf, nameOf, showName } from "../formats/paths";
import { quarantine } from "../stores/quarantine";
import { Notice } from "./Notice";

/** Says where the file is that people had restored last. Another one may have its name there by now. */
export function RestoredFile() {
  const restored = useStore(quarantine, (state) => state.restored);
  // On another visit it is no news.
  useEffect(() => () => quarantine.set({ restored: null }), []);
  if (!restored) return null;
  const { from, to } = restored;
  const newName = nameOf(to) === nameOf(from) ? "" : `, as ${showName(nameOf(to))}`;
  return (
    <Notice tone="good" role="status">
      {showName(nameOf(from))} is back in {showName(folderOf(to))}
      {newName}.
    </Notice>
  );
}
