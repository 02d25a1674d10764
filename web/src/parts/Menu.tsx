import { useLayoutEffect, useRef, useState, type KeyboardEvent, type ReactNode } from "react";
import { showName } from "../formats/paths";
import { Icon } from "./Icon";

interface Props {
  /** What its choices are about: a file's name. */
  of: string;
  /** The face of its button, "…" if nothing else is given, with its style. */
  children?: ReactNode;
  className?: string;
  /** Stands above the choices. */
  about?: ReactNode;
  disabled?: boolean;
  choices: { label: string; choose(): unknown }[];
}

/** A button with further choices. Without any it isn't there. */
export function Menu({ of, children, className = "button small more", about, disabled, choices }: Props) {
  const [open, setOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  const menu = useRef<HTMLSpanElement>(null);
  const items = () => [...menu.current!.querySelectorAll("button")];

  useLayoutEffect(() => {
    if (open) items()[0]?.focus();
  }, [open]);

  function close() {
    setOpen(false);
    opener.current!.focus();
  }

  function press(event: KeyboardEvent) {
    const all = items();
    const at = all.indexOf(document.activeElement as HTMLButtonElement);
    const next = { ArrowDown: (at + 1) % all.length, ArrowUp: at - 1, Home: 0, End: -1 }[event.key];
    if (next !== undefined) all.at(next)!.focus();
    else if (event.key === "Escape") close();
    else return;
    event.stopPropagation();
    event.preventDefault();
  }

  if (choices.length === 0) return null;
  return (
    <span
      className="opener"
      // A press must not move the focus away before its click arrives: the menu would close under the pointer.
      onMouseDown={(event) => event.preventDefault()}
      onBlur={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget)) setOpen(false);
      }}
    >
      <button
        ref={opener}
        className={className}
        aria-label={`More for ${showName(of)}`}
        aria-haspopup="menu"
        aria-expanded={open}
        disabled={disabled}
        onClick={() => (open ? close() : setOpen(true))}
      >
        {children ?? <Icon name="more" />}
      </button>
      {open && (
        <span ref={menu} className="menu" role="menu" onKeyDown={press}>
          {about}
          {choices.map(({ label, choose }) => (
            <button
              key={label}
              role="menuitem"
              tabIndex={-1}
              onClick={() => {
                close();
                void choose();
              }}
            >
              {label}
            </button>
          ))}
        </span>
      )}
    </span>
  );
}
