import { useLayoutEffect, useRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";

interface Props {
  /** "alertdialog" for a question that needs an answer. */
  role?: "dialog" | "alertdialog";
  /** The ids of the elements that name and explain it. */
  labelledBy: string;
  describedBy?: string;
  /** Escape was pressed, or the page behind was clicked. */
  onDismiss(): void;
  children: ReactNode;
}

/** A box over the page. It keeps the keyboard's focus, beginning at its first button, and gives it back at its end. */
export function Dialog({ role = "dialog", labelledBy, describedBy, onDismiss, children }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const controls = () => [...box.current!.querySelectorAll<HTMLElement>("button:enabled, a, input:enabled")];

  useLayoutEffect(() => {
    const before = document.activeElement as HTMLElement | null;
    controls()[0]?.focus();
    return () => before?.focus();
  }, []);

  function press(event: KeyboardEvent) {
    if (event.key === "Escape") {
      event.stopPropagation();
      onDismiss();
    } else if (event.key === "Tab") {
      const all = controls();
      const at = all.indexOf(document.activeElement as HTMLElement);
      all.at(event.shiftKey ? Math.max(at, 0) - 1 : (at + 1) % all.length)?.focus();
      event.preventDefault();
    }
  }

  function pressBeside(event: MouseEvent) {
    if (event.target !== event.currentTarget) return;
    // The page behind must not take the focus that is given back.
    event.preventDefault();
    onDismiss();
  }

  return (
    <div className="scrim" onKeyDown={press} onMouseDown={pressBeside}>
      <div
        className="dialog"
        ref={box}
        role={role}
        tabIndex={-1}
        aria-modal="true"
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
      >
        {children}
      </div>
    </div>
  );
}
