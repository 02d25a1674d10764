import { useId, type ReactNode } from "react";
import { showCount } from "../formats/numbers";
import { LongList } from "./LongList";

interface Props<Item> {
  title: string;
  /** What there is to know of them. */
  note?: ReactNode;
  items: Item[];
  /** What a row is about to be high, in pixels. */
  rowHeight: number;
  row(item: Item): ReactNode;
  /** Stands there instead of them, when there are none. */
  empty?: ReactNode;
  /** What can be done with all of them. */
  children?: ReactNode;
}

/** Things of one kind under their name. */
export function ItemGroup<Item extends { id: string }>(props: Props<Item>) {
  const { title, note, items, rowHeight, row, empty, children } = props;
  const id = useId();
  return (
    <>
      <header className="group">
        <h2 id={id}>
          {title} <span className="quiet">({showCount(items.length)})</span>
        </h2>
        {children}
      </header>
      {note && <p className="aside">{note}</p>}
      {items.length > 0 ? <LongList items={items} rowHeight={rowHeight} labelledBy={id} row={row} /> : empty}
    </>
  );
}
