import { useId, type ReactNode } from "react";
import { DialogBox } from "./Dialog";

interface Props {
  title: string;
  /** Says more below the title. */
  about?: ReactNode;
  /** A button beside the title. */
  control?: ReactNode;
  /** What there is to read. */
  children: ReactNode;
  /** What stays in sight below it: paragraphs, a form, the buttons in their `.actions`. */
  below?: ReactNode;
  /** Escape was pressed, or the page behind was clicked. */
  onDismiss(): void;
}

/** A dialog with more to read than a question: its text scrolls, its title and its buttons do not. */
export function LongDialog({ title, about, control, children, below, onDismiss }: Props) {
  const id = useId();
  return (
    <DialogBox
      kind="long"
      labelledBy={id}
      describedBy={about ? `${id}about` : undefined}
      onDismiss={onDismiss}
    >
      <div className={control ? "head control" : "head"}>
        <h2 id={id}>{title}</h2>
        {control}
        {about && <p id={`${id}about`}>{about}</p>}
      </div>
      {/* The keyboard scrolls what has its focus. */}
      <div className="reading" tabIndex={0}>
        {children}
      </div>
      {below}
    </DialogBox>
  );
}
