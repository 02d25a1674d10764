import { errorText, invoke } from "../../core/call";
import type { BackupEntry, BackupStats } from "../../core/features/backups";
import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { showSize } from "../../formats/numbers";
import { folderOf, showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { FilePath } from "../../parts/FilePath";
import { Menu } from "../../parts/Menu";
import { useFolder } from "../../parts/useOpening";
import { backups, backupWork, type Told } from "../../stores/backups";
import { confirmation } from "../../stores/confirmation";
import { askToDelete, askToRestore, askToRestoreAnyway, tellDeleted, tellRestored } from "./backupSentences";

interface Props {
  path: string;
  /** The newest first. */
  versions: BackupEntry[];
  stats: BackupStats;
  told: Told | null;
  /** Its last version was deleted. */
  forget(): void;
}

/** A file and its kept versions. */
export function KeptFile({ path, versions, stats, told, forget }: Props) {
  const folder = useFolder("backup", path);
  const busy = useStore(backupWork, (state) => state.busy);
  const name = versions[0]!.file_name;
  const key = ({ version }: BackupEntry) => `v${version} ${path}`;

  /** Has something done, tells what came of it, and reads the list again. */
  async function carryOut(entry: BackupEntry, work: () => Promise<string>, failed: string) {
    backupWork.set({ busy: key(entry), told: null });
    let result: Told;
    try {
      result = { path, text: await work(), isError: false };
    } catch (error) {
      result = { path, text: `${failed}: ${errorText(error)}`, isError: true };
    }
    await backups.fetch();
    backupWork.set({ busy: null, told: result });
  }

  /**
   * What a command needs to find the version. The protection service numbers versions anew when it takes
   * them over, so the number may mean another one by now.
   */
  async function find({ version, backed_up_at }: BackupEntry) {
    const listed = await invoke("list_backups");
    const isThis = (now: BackupEntry) =>
      now.original_path === path && now.version === version && now.backed_up_at === backed_up_at;
    if (!listed.some(isThis)) throw new Error("Its versions are others by now. Choose again.");
    return { originalPath: path, version };
  }

  async function restore(entry: BackupEntry) {
    if (!(await confirmation.ask(askToRestore(entry, versions, stats)))) return;
    const work = async () => {
      let outcome = await invoke("restore_backup", await find(entry));
      const reason = outcome.could_not_keep;
      if (reason !== null && (await confirmation.ask(askToRestoreAnyway(entry, reason))))
        outcome = await invoke("restore_backup", { ...(await find(entry)), keepCurrent: false });
      return tellRestored(entry, outcome);
    };
    await carryOut(entry, work, `Could not restore ${showName(name)}`);
  }

  async function remove(entry: BackupEntry) {
    const isOnly = versions.length === 1;
    if (!(await confirmation.ask(askToDelete(entry, isOnly)))) return;
    const work = async () => {
      await invoke("delete_backup_version", await find(entry));
      if (isOnly) forget();
      return tellDeleted(entry, isOnly);
    };
    await carryOut(entry, work, "Could not delete that version");
  }

  return (
    <div className="kept">
      <FilePath name>{name}</FilePath>
      <small className="quiet">
        <FilePath>{folderOf(path)}</FilePath>
      </small>
      {told && !told.isError && <small role="status">{told.text}</small>}
      <ErrorText>{told?.isError ? told.text : folder.error}</ErrorText>
      <ul>
        {versions.map((entry) => (
          <li key={entry.version} className="row">
            <span>v{entry.version}</span>
            <span>
              <time>{showDateAndTime(entry.backed_up_at)}</time>, {showSize(entry.size_bytes, "MB")}
            </span>
            <span className="actions">
              <button
                className="button small"
                aria-label={`Restore v${entry.version} of ${showName(name)}`}
                disabled={busy !== null}
                onClick={() => restore(entry)}
              >
                {busy === key(entry) && <span className="spinner" aria-hidden="true" />}
                Restore v{entry.version}
              </button>
              <Menu
                of={`v${entry.version} of ${name}`}
                disabled={busy !== null}
                choices={[
                  { label: `Delete v${entry.version}`, choose: () => remove(entry) },
                  ...folder.choices,
                ]}
              />
            </span>
          </li>
        ))}
      </ul>
    </div>
  );
}
