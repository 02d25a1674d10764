import type { QuarantineItem } from "../core/features/quarantine";
import { useStore } from "../core/store";
import { showDate } from "../formats/dates";
import { showSize } from "../formats/numbers";
import { folderOf, nameOf, showName } from "../formats/paths";
import { tellSeen } from "../formats/threats";
import { confirmation } from "../stores/confirmation";
import { quarantine } from "../stores/quarantine";
import { FileRecord } from "./FileRecord";
import { Menu } from "./Menu";
import { useFolder } from "./useOpening";

/** A file in quarantine. It leaves only after a question. */
export function QuarantinedFile({ item }: { item: QuarantineItem }) {
  const error = useStore(quarantine, (state) => (state.errorId === item.id ? state.error : null));
  const folder = useFolder("quarantine", item.id);
  const name = showName(item.file_name);
  return (
    <FileRecord
      severity={item.severity}
      aside={showDate(item.quarantined_at)}
      path={item.original_path}
      threat={item.threat_name}
      seen={tellSeen(item.threat_name)}
      place="from"
      error={error ?? folder.error}
    >
      <small className="quiet">{showSize(item.size)}</small>
      <button className="button small" aria-label={`Restore ${name}`} onClick={() => restore(item)}>
        Restore
      </button>
      <button className="button small" aria-label={`Delete ${name}`} onClick={() => remove(item)}>
        Delete
      </button>
      <Menu of={nameOf(item.original_path)} choices={folder.choices} />
    </FileRecord>
  );
}

async function restore({ id, file_name, original_path }: QuarantineItem) {
  const yes = await confirmation.ask({
    title: `Restore ${showName(file_name)}?`,
    body: `It goes back to ${showName(folderOf(original_path))} and can run again. If another file has its name there by now, “(restored)” is added to this one's. Scans leave it alone unless it changes.`,
    confirm: "Restore",
    tone: "danger",
  });
  if (yes) await quarantine.restore(id);
}

async function remove({ id, file_name }: QuarantineItem) {
  const yes = await confirmation.ask({
    title: `Delete ${showName(file_name)}?`,
    body: "It is deleted for good and cannot be restored.",
    confirm: "Delete",
    tone: "danger",
  });
  if (yes) await quarantine.remove(id);
}
