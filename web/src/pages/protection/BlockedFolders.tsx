import { useState } from "react";
import { errorText, invoke } from "../../core/call";
import { showList } from "../../formats/lists";
import { ErrorText } from "../../parts/ErrorText";
import { Icon } from "../../parts/Icon";
import { protection } from "../../stores/protection";
import { useStore } from "../../stores/store";

/** The folders that the system keeps the protection out of, and where people allow them. */
export function BlockedFolders() {
  const folders = useStore(protection, (state) => state.blockedFolders);
  const [error, setError] = useState<string | null>(null);
  if (folders.length === 0) return null;

  const open = (page: "files_and_folders" | "full_disk_access") => () =>
    invoke("open_mac_settings", { page }).then(
      () => setError(null),
      (refusal) => setError(errorText(refusal)),
    );
  return (
    <div className="notice warning">
      <Icon name="warning" />
      <p>
        <strong>macOS keeps Quelvane out of {showList(folders)}.</strong> Files there are not watched until
        you allow it in System Settings.
        <ErrorText>{error}</ErrorText>
      </p>
      <button className="button small" onClick={open("files_and_folders")}>
        Open Files and Folders
      </button>
      <button className="button small" onClick={open("full_disk_access")}>
        Open Full Disk Access
      </button>
    </div>
  );
}
