import { useState } from "react";
import { errorText, invoke } from "../core/call";
import type { ListedKind } from "../core/features/app";
import { onWindows } from "../core/platform";

/** Has something opened outside the window, and keeps why that failed. */
export function useOpening<What extends unknown[]>(ask: (...what: What) => Promise<unknown>) {
  const [error, setError] = useState<string | null>(null);
  const open = (...what: What) =>
    ask(...what).then(
      () => setError(null),
      (refusal) => setError(errorText(refusal)),
    );
  return { open, error };
}

/** The same for the folder that holds a listed item, as choices for its menu: none where no folder can be shown. */
export function useFolder(kind: ListedKind, id: string) {
  const { open, error } = useOpening(() => invoke("open_folder", { kind, id }));
  return { choices: onWindows() ? [{ label: "Open folder", choose: open }] : [], error };
}
