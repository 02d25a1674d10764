import type { ReactNode } from "react";
import { Icon } from "./Icon";

interface Props {
  tone?: "good" | "warning";
  /** For one that comes while people look: "alert" when it can't wait. */
  role?: "status" | "alert";
  /** With more to say than one sentence: its lines are <strong>, <small> and the like. */
  isLong?: boolean;
  /** Buttons beside it. */
  actions?: ReactNode;
  children: ReactNode;
}

const ICONS = { good: "check", warning: "warning" } as const;

/** Something to know, in a box of the page. */
export function Notice({ tone, role, isLong = false, actions, children }: Props) {
  return (
    <div className={["notice", isLong && "long", tone].filter(Boolean).join(" ")} role={role}>
      <Icon name={tone ? ICONS[tone] : "info"} />
      {isLong ? <div>{children}</div> : <p>{children}</p>}
      {actions}
    </div>
  );
}
