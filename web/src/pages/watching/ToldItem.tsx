import type { ReactNode } from "react";
import { showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { Menu } from "../../parts/Menu";
import { useFolder } from "../../parts/useOpening";

interface Props {
  item: { id: string; title: string; detail: string; path?: string };
  /** What it is, or how it stands. */
  aside: ReactNode;
  children: ReactNode;
  /** What can be done with it. */
  actions?: ReactNode;
}

/** What one is about to be high, in pixels. */
export const ROW_HEIGHT = 110;

/** A thing with all that there is to say of it. */
export function ToldItem({ item, aside, children, actions }: Props) {
  const folder = useFolder("watching", item.id);
  return (
    <div className="record told">
      <div>{aside}</div>
      <div>
        <span className="name">{showName(item.title)}</span>
        <small className="quiet exact">{showName(item.detail)}</small>
        {children}
        <ErrorText>{folder.error}</ErrorText>
      </div>
      <div className="actions">
        {actions}
        {item.path && <Menu of={item.title} choices={folder.choices} />}
      </div>
    </div>
  );
}
