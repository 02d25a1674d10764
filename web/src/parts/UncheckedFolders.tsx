import { useEffect } from "react";
import { Link } from "../core/router";
import { useStore } from "../core/store";
import { uncheckedFolders } from "../formats/exclusions";
import { showList } from "../formats/lists";
import { counted } from "../formats/numbers";
import { nameOf } from "../formats/paths";
import { exclusions, watchedFolders } from "../stores/exclusions";
import { protection } from "../stores/protection";

const MOST_NAMES = 3;

/** A line on what real-time protection leaves out since it is excluded; it leads to where that is changed. */
export function UncheckedFolders() {
  const findings = useStore(protection, (state) => state.findings);
  // A decision about a finding may exclude its folder.
  useEffect(() => void Promise.all([exclusions.fetch(), watchedFolders.fetch()]), [findings]);
  const excluded = useStore(exclusions, (state) => state.value) ?? [];
  const watched = useStore(watchedFolders, (state) => state.value) ?? [];

  const folders = excluded.filter(({ kind }) => kind === "folder").map(({ path }) => path);
  const names = uncheckedFolders(folders, watched).map(nameOf);
  if (names.length === 0) return null;
  return (
    <small>
      <Link className="link" to="/settings#exclusions">
        Excluded and not checked:{" "}
        {names.length > MOST_NAMES ? counted(names.length, "folder") : showList(names)}
      </Link>
    </small>
  );
}
