import { useEffect, useRef, useState, type ReactNode } from "react";

const PART_SIZE = 25;
/** How far out of sight a part is drawn, so that it is there when it comes into sight. */
const NEAR = "1200px 0px";

interface Props<Item> {
  items: Item[];
  /** What a row is about to be high, in pixels. */
  rowHeight: number;
  /** The id of the element that names the list. */
  labelledBy?: string;
  row(item: Item): ReactNode;
}

/** A list that stays smooth with thousands of rows: only the parts near the visible ones are drawn. */
export function LongList<Item extends { id: string }>({ items, rowHeight, labelledBy, row }: Props<Item>) {
  const parts = Array.from({ length: Math.ceil(items.length / PART_SIZE) }, (_, at) => at * PART_SIZE);
  return (
    <div role="list" aria-labelledby={labelledBy}>
      {parts.map((begin) => {
        const shown = items.slice(begin, begin + PART_SIZE);
        return (
          <Part key={begin} first={begin === 0} rows={shown.length} rowHeight={rowHeight}>
            {() =>
              shown.map((item, at) => (
                <div
                  key={keyOf(shown, at)}
                  role="listitem"
                  aria-setsize={items.length}
                  aria-posinset={begin + at + 1}
                >
                  {row(item)}
                </div>
              ))
            }
          </Part>
        );
      })}
    </div>
  );
}

/** Its id. What was removed twice, for one, is listed twice under the same id. */
function keyOf(items: { id: string }[], at: number): string {
  const { id } = items[at]!;
  return items.findIndex((item) => item.id === id) === at ? id : `${id} ${at}`;
}

interface PartProps {
  first: boolean;
  rows: number;
  rowHeight: number;
  children(): ReactNode;
}

function Part({ first, rows, rowHeight, children }: PartProps) {
  const box = useRef<HTMLDivElement>(null);
  const [near, setNear] = useState(first);
  /** How high its rows really were. */
  const measured = useRef(rowHeight);
  const count = useRef(rows);
  count.current = rows;

  useEffect(() => {
    const part = box.current!;
    let drawn = first;
    const observer = new IntersectionObserver(
      (changes) => {
        // What has the focus stays: the keyboard would lose its place.
        const now = changes.at(-1)!.isIntersecting || part.contains(document.activeElement);
        if (drawn && !now) measured.current = part.offsetHeight / count.current;
        drawn = now;
        setNear(now);
      },
      { root: part.closest(".main"), rootMargin: NEAR },
    );
    observer.observe(part);
    return () => observer.disconnect();
  }, [first]);

  return (
    <div ref={box} style={near ? undefined : { height: measured.current * rows }}>
      {near && children()}
    </div>
  );
}
