import { useEffect, useState, type ReactNode } from "react";
import { showCount } from "../formats/numbers";
import { Icon } from "./Icon";

interface Props {
  /** What can also be seen while it is closed: a text, or the cells of a row. A function is told whether it is open. */
  summary: ReactNode | ((open: boolean) => ReactNode);
  isRow?: boolean;
  /** Opens it by itself, once this becomes true. */
  opens?: boolean;
  /** It was opened or closed. */
  toggled?(details: HTMLDetailsElement): void;
  /** A function gives what is long: that is drawn only while it is open. */
  children: ReactNode | (() => ReactNode);
}

/** What there is for those who ask for it. */
export function Folded({ summary, isRow = false, opens = false, toggled, children }: Props) {
  const [open, setOpen] = useState(opens);
  useEffect(() => {
    if (opens) setOpen(true);
  }, [opens]);
  return (
    <details
      className="more"
      open={open}
      onToggle={({ currentTarget }) => {
        setOpen(currentTarget.open);
        toggled?.(currentTarget);
      }}
    >
      <summary className={isRow ? "row" : undefined}>
        <Icon name="right" />
        {typeof summary === "function" ? summary(open) : summary}
      </summary>
      {typeof children === "function" ? open && children() : children}
    </details>
  );
}

interface GroupProps extends Pick<Props, "toggled" | "children"> {
  title: string;
  count: number;
}

/** The same for a group of things: it says how many there are. */
export function FoldedGroup({ title, count, toggled, children }: GroupProps) {
  return (
    <Folded
      isRow
      toggled={toggled}
      summary={(open) => (
        <>
          <span>
            {title} <span className="quiet">({showCount(count)})</span>
          </span>
          <span />
          <span>{open ? "Hide" : "Show"}</span>
        </>
      )}
    >
      {children}
    </Folded>
  );
}
