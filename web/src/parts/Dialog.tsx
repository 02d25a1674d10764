import {
  useId,
  useLayoutEffect,
  useRef,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from "react";
import { createPortal } from "react-dom";
import { Icon } from "./Icon";

interface Props extends Pick<BoxProps, "role" | "kind" | "onDismiss"> {
  title: string;
  /** Stands before the title: what came of something, or that a question is about what can harm. */
  sign?: "good" | "warning" | "critical";
  /** Paragraphs that explain it. They are read out with the title. */
  about?: ReactNode;
  /** What follows them, with the buttons in their `.actions` last. */
  children: ReactNode;
}

/** A question or a few sentences over the page. */
export function Dialog({ title, sign, about, children, ...box }: Props) {
  const id = useId();
  return (
    <DialogBox labelledBy={id} describedBy={about ? `${id}about` : undefined} {...box}>
      <h2 id={id} className={sign}>
        {sign && <Icon name={sign === "good" ? "check" : "warning"} />}
        {title}
      </h2>
      {about && <div id={`${id}about`}>{about}</div>}
      {children}
    </DialogBox>
  );
}

interface BoxProps {
  /** "alertdialog" for a question that needs an answer. */
  role?: "dialog" | "alertdialog";
  /** "long" for a LongDialog, "keys" for the keyboard test. */
  kind?: "long" | "keys";
  /** The ids of the elements that name and explain it. */
  labelledBy: string;
  describedBy?: string;
  /** Escape was pressed, or the page behind was clicked. */
  onDismiss(): void;
  children: ReactNode;
}

const CONTROLS = "button:enabled, a, input:enabled";

/** A box over the page. It keeps the keyboard's focus, beginning at its first button or at the one with `data-first`,
 * and gives it back at its end. Whatever part of the window it belongs to, it opens above those that are open. */
export function DialogBox(props: BoxProps) {
  const { role = "dialog", kind, labelledBy, describedBy, onDismiss, children } = props;
  const box = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const before = document.activeElement as HTMLElement | null;
    const find = (control: string) => box.current!.querySelector<HTMLElement>(control);
    // Reading begins at the top, also where the button is out of sight.
    (find("[data-first]") ?? find(CONTROLS))?.focus({ preventScroll: true });
    return () => before?.focus();
  }, []);

  function press(event: KeyboardEvent) {
    if (event.key === "Escape") {
      event.stopPropagation();
      onDismiss();
    } else if (event.code === "Tab") {
      const all = [...box.current!.querySelectorAll<HTMLElement>(`${CONTROLS}, [tabindex="0"]`)];
      const at = all.indexOf(document.activeElement as HTMLElement);
      all.at(event.shiftKey ? Math.max(at, 0) - 1 : (at + 1) % all.length)?.focus();
      event.preventDefault();
    }
  }

  function pressBeside(event: MouseEvent) {
    if (event.target !== event.currentTarget) return;
    // The page behind must not take the focus that is given back.
    event.preventDefault();
    // The second press of a double click belongs to the button that opened the dialog.
    if (event.detail < 2) onDismiss();
  }

  /** A control that is disabled while it works loses the focus to the page behind, and a page that opens there takes it.
   * No key would reach us then. */
  function keepFocus({ target }: FocusEvent<HTMLElement>) {
    setTimeout(() => {
      if (document.activeElement?.closest(".scrim")) return;
      target.focus();
      if (document.activeElement !== target) box.current?.focus();
    });
  }

  return createPortal(
    <div className="scrim" onKeyDown={press} onMouseDown={pressBeside} onBlur={keepFocus}>
      <div
        className={kind ? `dialog ${kind}` : "dialog"}
        ref={box}
        role={role}
        tabIndex={-1}
        aria-modal="true"
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
      >
        {children}
      </div>
    </div>,
    document.body,
  );
}
