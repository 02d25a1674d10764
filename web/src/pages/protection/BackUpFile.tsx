import { useId, useState, type Dispatch, type FormEvent, type SetStateAction } from "react";
import { errorText, invoke } from "../../core/call";
import { showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { FieldSetting } from "../../parts/FieldSetting";
import { backups, backupWork, type Told } from "../../stores/backups";

interface Props {
  /** What stands in the field. */
  path: string;
  change: Dispatch<SetStateAction<string>>;
  told: Told | null;
}

/** A field for the path of a file that is to be backed up. */
export function BackUpFile({ path, change, told }: Props) {
  const [busy, setBusy] = useState(false);
  const outcome = useId();

  async function backUp(event: FormEvent) {
    event.preventDefault();
    const cleaned = clean(path);
    change(cleaned);
    if (cleaned === "") return;
    setBusy(true);
    const tell = (text: string, isError: boolean) => backupWork.tell({ path: null, text, isError });
    try {
      const { file_name, version } = await invoke("backup_file", { path: cleaned });
      change((now) => (now === cleaned ? "" : now)); // the next path may stand there already
      tell(`Backed up ${showName(file_name)} as v${version}.`, false);
      await backups.fetch();
    } catch (error) {
      tell(`Could not back up that file: ${errorText(error)}`, true);
    }
    setBusy(false);
  }

  return (
    <form onSubmit={backUp}>
      <FieldSetting
        name="File to back up"
        className=""
        size={34}
        placeholder="Paste or type the path of a file"
        value={path}
        onChange={(event) => change(event.target.value)}
        aria-describedby={outcome}
        aria-invalid={told?.isError ?? false}
      >
        <button className="button" disabled={busy || path.trim() === ""}>
          Back up
        </button>
      </FieldSetting>
      {/* Under the field: beside it, a long name would stand in many short lines */}
      <p id={outcome}>
        {told?.isError ? (
          <ErrorText>{told.text}</ErrorText>
        ) : (
          told && <small role="status">{told.text}</small>
        )}
      </p>
    </form>
  );
}

/** Without white space and one pair of quotes around it. */
function clean(path: string): string {
  const text = path.trim();
  const quoted = text.length >= 2 && /^(".*"|'.*')$/s.test(text);
  return quoted ? text.slice(1, -1).trim() : text;
}
