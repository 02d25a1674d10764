import { invoke } from "../../core/call";
import { useStore } from "../../core/store";
import { showList } from "../../formats/lists";
import { ErrorText } from "../../parts/ErrorText";
import { Notice } from "../../parts/Notice";
import { useOpening } from "../../parts/useOpening";
import { protection } from "../../stores/protection";

/** The folders that the system keeps the protection out of, and where people allow them. */
export function BlockedFolders() {
  const folders = useStore(protection, (state) => state.blockedFolders);
  const settings = useOpening((page: "files_and_folders" | "full_disk_access") =>
    invoke("open_mac_settings", { page }),
  );
  if (folders.length === 0) return null;

  return (
    <Notice
      tone="warning"
      actions={
        <>
          <button className="button small" onClick={() => settings.open("files_and_folders")}>
            Open Files and Folders
          </button>
          <button className="button small" onClick={() => settings.open("full_disk_access")}>
            Open Full Disk Access
          </button>
        </>
      }
    >
      <strong>macOS keeps Quelvane out of {showList(folders)}.</strong> Files there are not watched until you
      allow it in System Settings.
      <ErrorText>{settings.error}</ErrorText>
    </Notice>
  );
}
