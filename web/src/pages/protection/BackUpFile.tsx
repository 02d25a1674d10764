import { useState, type FormEvent } from "react";
import { errorText, invoke } from "../../core/call";
import { showName } from "../../formats/paths";
import { FieldSetting } from "../../parts/FieldSetting";
import { backups } from "../../stores/backups";
import type { Told } from "./KeptFile";

interface Props {
  /** What stands in the field. */
  path: string;
  change(path: string): void;
  told: Told | null;
  tell(text: string, isError: boolean): void;
}

/** A field for the path of a file that is to be backed up. */
export function BackUpFile({ path, change, told, tell }: Props) {
  const [busy, setBusy] = useState(false);

  async function backUp(event: FormEvent) {
    event.preventDefault();
    const cleaned = clean(path);
    change(cleaned);
    if (cleaned === "") return;
    setBusy(true);
    try {
      const { file_name, version } = await invoke("backup_file", { path: cleaned });
      change("");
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
        hint={told && !told.isError && <span role="status">{told.text}</span>}
        error={told?.isError ? told.text : null}
      >
        <button className="button" disabled={busy || path.trim() === ""}>
          Back up
        </button>
      </FieldSetting>
    </form>
  );
}

/** Without white space and one pair of quotes around it. */
function clean(path: string): string {
  const text = path.trim();
  const quoted = text.length >= 2 && /^(".*"|'.*')$/s.test(text);
  return quoted ? text.slice(1, -1).trim() : text;
}
