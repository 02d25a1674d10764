import { Link } from "../../core/router";

/** Leads to where all files that wait can be decided about. */
export function ShowWaiting({ files }: { files: number }) {
  return (
    <Link className="button primary" to="/">
      {files === 1 ? "Show it" : "Show them"}
    </Link>
  );
}
