import { useId, type ReactNode } from "react";
import { showCount } from "../../formats/numbers";
import { LongList } from "../../parts/LongList";

interface Props<Item> {
  title: string;
  note: string;
  items: Item[];
  row(item: Item): ReactNode;
  /** What can be done with all of them. */
  children?: ReactNode;
}

/** Things of one kind under their name. */
export function ItemGroup<Item extends { id: string }>({ title, note, items, row, children }: Props<Item>) {
  const id = useId();
  return (
    <>
      <header className="group">
        <h2 id={id}>
          {title} <span className="quiet">({showCount(items.length)})</span>
        </h2>
        {children}
      </header>
      <p className="aside">{note}</p>
      <LongList items={items} rowHeight={110} labelledBy={id} row={row} />
    </>
  );
}
