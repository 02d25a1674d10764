import type { MouseEvent } from "react";

/** For a button that gives its place to another one, such as that of a list's next row, which moves up: the second click
 * of a double one would press it. */
export function firstClick(act: () => unknown) {
  return ({ detail: clicks }: MouseEvent) => {
    if (clicks < 2) act();
  };
}
