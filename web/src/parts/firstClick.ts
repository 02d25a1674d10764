import type { MouseEvent } from "react";

/** For a button that takes its row off the list: the second click of a double one would meet the next row, which has
 * moved up. */
export function firstClick(act: () => unknown) {
  return ({ detail: clicks }: MouseEvent) => {
    if (clicks < 2) act();
  };
}
