import { useEffect, useState } from "react";
import { showName } from "../formats/paths";

const SHOWN_MS = 2500;

interface Props {
  text: string;
  className: string;
  /** What it says to who can't see where it stands. */
  name?: string;
  children: string;
}

/** Puts a text on the clipboard, and says for a moment how that went. */
export function CopyButton({ text, className, name, children }: Props) {
  const [told, setTold] = useState<{ text: string } | null>(null);
  useEffect(() => {
    if (!told) return undefined;
    const timer = setTimeout(() => setTold(null), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [told]);

  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setTold({ text: "Copied" }),
      () => setTold({ text: "Could not copy" }),
    );
  return (
    <button className={className} aria-label={told ? undefined : name} onClick={copy}>
      {told?.text ?? children}
    </button>
  );
}

export function CopyPath({ path }: { path: string }) {
  return (
    <CopyButton className="word" text={path} name={`Copy the location ${showName(path)}`}>
      Copy
    </CopyButton>
  );
}
