import type { ReactNode } from "react";
import { folderOf, nameOf } from "../formats/paths";
import { CopyPath } from "./CopyButton";
import { ErrorText } from "./ErrorText";
import { FilePath } from "./FilePath";

interface Props {
  severity: string;
  /** Whether the file waits for a decision: only then its severity has a colour. */
  waits?: boolean;
  /** Below the severity: the kind of threat, or a date. */
  aside: string;
  path: string;
  threat: string;
  /** What was seen in it, for those who have to decide about it. */
  seen?: string;
  /** Whether the file still is in its folder, or came from there. */
  place?: "in" | "from";
  /** Why something could not be done with it. */
  error?: string | null;
  /** What can be done with it, or what became of it. */
  children?: ReactNode;
}

const TONES: Record<string, string> = { critical: "critical", high: "critical", medium: "warning" };

/** A file that was found to be a threat, or may be one. */
export function FileRecord({
  severity,
  waits = false,
  aside,
  path,
  threat,
  seen,
  place = "in",
  error,
  children,
}: Props) {
  const folder = folderOf(path);
  return (
    <div className={seen ? "record seen" : "record"}>
      <div>
        <span className={`severity ${(waits && TONES[severity.toLowerCase()]) || ""}`}>
          {severity.charAt(0).toUpperCase() + severity.slice(1)}
        </span>
        <small>{aside}</small>
      </div>
      <div>
        <FilePath name>{nameOf(path)}</FilePath>
        {seen && <p>{seen}</p>}
        <div className="detail">
          <span>{folder ? `${threat} ${place}` : threat}</span>
          {folder && (
            <div className="place">
              <FilePath>{folder}</FilePath>
              <CopyPath path={path} />
            </div>
          )}
        </div>
        <ErrorText>{error ?? null}</ErrorText>
      </div>
      <div className="actions">{children}</div>
    </div>
  );
}
