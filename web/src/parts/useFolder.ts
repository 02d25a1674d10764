import { useState } from "react";
import { errorText, invoke } from "../core/call";
import type { ListedKind } from "../core/features/app";

/** Opens the folder that holds a listed item, and keeps why that failed. */
export function useFolder(kind: ListedKind, id: string) {
  const [error, setError] = useState<string | null>(null);
  const open = () =>
    invoke("open_folder", { kind, id }).then(
      () => setError(null),
      (refusal) => setError(errorText(refusal)),
    );
  return { open, error };
}
