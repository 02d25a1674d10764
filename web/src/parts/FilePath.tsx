import { useLayoutEffect, useRef } from "react";
import { partsOf, showName } from "../formats/paths";
import { keepInOneLine } from "./keepInOneLine";

/** A path or a file's name, in one line. Where it is too long for its place it gives way in its middle: an ending is
 * never cut off, as it is what deceives. Whoever copies it gets all of it. */
export function FilePath({ children, name = false }: { children: string; name?: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => keepInOneLine(box.current!), [children]);
  return (
    <div ref={box} className={name ? "name path" : "path"} title={showName(children)}>
      {partsOf(children).map((part, at) => (
        <bdi key={at} dir="ltr">
          {part}
        </bdi>
      ))}
    </div>
  );
}
