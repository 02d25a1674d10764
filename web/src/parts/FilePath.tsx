import { showName, splitForRoom } from "../formats/paths";

/** A path or a file's name. Where room is short it gives way in its middle: an ending is never cut off, as it is what
 * deceives. */
export function FilePath({ children, name = false }: { children: string; name?: boolean }) {
  const text = showName(children);
  const [beginning, end] = splitForRoom(text);
  return (
    <div className={name ? "name path" : "path"} title={text}>
      {beginning && <span>{beginning}</span>}
      <span>{end}</span>
    </div>
  );
}
