import { FilePath } from "./FilePath";
import { Ruler } from "./Ruler";

interface Props {
  /** What is being done, as a sentence. */
  children: string;
  /** How far it is, where that is known. */
  percent?: number;
  /** The file or folder that it has come to. */
  path?: string;
  stop?(): unknown;
}

/** Work under way. */
export function Working({ children, percent, path, stop }: Props) {
  return (
    <div className="working">
      <span className="spinner" aria-hidden="true" />
      <div>
        <p role="status">{children}</p>
        {percent !== undefined && <Ruler percent={percent} name={children} short />}
        {path && <FilePath>{path}</FilePath>}
      </div>
      {stop && (
        <button className="button small" onClick={() => stop()}>
          Stop
        </button>
      )}
    </div>
  );
}
