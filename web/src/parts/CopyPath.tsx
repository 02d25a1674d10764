import { useEffect, useState } from "react";
import { copyText } from "../core/clipboard";
import { showName } from "../formats/paths";

const SHOWN_MS = 2500;

/** Puts a path on the clipboard, and says for a moment how that went. */
export function CopyPath({ path }: { path: string }) {
  const [told, setTold] = useState<{ text: string } | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setTold(null), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [told]);

  const copy = () =>
    copyText(path).then(
      () => setTold({ text: "Copied" }),
      () => setTold({ text: "Could not copy" }),
    );
  return (
    <button
      className="word"
      aria-label={told ? undefined : `Copy the location ${showName(path)}`}
      onClick={copy}
    >
      {told?.text ?? "Copy"}
    </button>
  );
}
