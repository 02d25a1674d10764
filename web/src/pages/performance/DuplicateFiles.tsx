import { useId } from "react";
import type { DuplicateGroup, ListedFile } from "../../core/features/cleanup";
import { onWindows } from "../../core/platform";
import { useStore } from "../../core/store";
import { showDate } from "../../formats/dates";
import { freed, tellDuplicates } from "../../formats/fileSearches";
import { showCount, showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { CopyPath } from "../../parts/CopyButton";
import { ErrorText } from "../../parts/ErrorText";
import { FilePath } from "../../parts/FilePath";
import { LongList } from "../../parts/LongList";
import { Menu } from "../../parts/Menu";
import { useFolder } from "../../parts/useOpening";
import { duplicateFiles, keptCopy } from "../../stores/fileSearches";
import { askThenMove, FirstRows, MoveButton, SearchResult, sizeOf, tellNotLookedIn } from "./SearchResult";

/** The search for files with the same content. */
export function DuplicateFiles() {
  const search = useStore(duplicateFiles, (state) => state);
  const { running, moving, kept } = search;
  const others = (group: DuplicateGroup) => {
    const stays = keptCopy(group, kept);
    return group.files.filter((file) => file !== stays);
  };
  return (
    <section className="section" id="duplicates">
      <h2>Duplicate Files</h2>
      <div>
        <p className="about">
          Files that are exactly the same: the same size, then the same SHA-256. Looked for in your Desktop,
          Documents, Downloads, Pictures, Videos and Music{onWindows() && ", or in a folder you choose"};
          files of 100 KB and more.
          {onWindows() && " You choose the copy kept in each group; the others go to the Recycle Bin."}
        </p>
        <small className="aside">{tellNotLookedIn()}</small>
        <div className="actions">
          <button
            className="button small"
            disabled={running || moving}
            onClick={() => duplicateFiles.find(false)}
          >
            Find duplicates in your folders
          </button>
          {onWindows() && (
            <button
              className="button small"
              disabled={running || moving}
              onClick={() => duplicateFiles.find(true)}
            >
              Choose a folder…
            </button>
          )}
        </div>
        <SearchResult of={search} stop={duplicateFiles.stop} tell={tellDuplicates}>
          {({ groups }) => {
            if (groups.length === 0) return null;
            const going = groups.flatMap(others);
            return (
              <>
                <LongList
                  items={groups}
                  rowHeight={150}
                  row={(group) => (
                    <Group of={group} kept={keptCopy(group, kept)} others={others(group)} disabled={moving} />
                  )}
                />
                <MoveButton disabled={moving} press={() => askThenMove(going, duplicateFiles.move)}>
                  {`Move every other copy to the Recycle Bin (${showCount(going.length)}, ${sizeOf(going)})`}
                </MoveButton>
              </>
            );
          }}
        </SearchResult>
      </div>
    </section>
  );
}

interface GroupProps {
  of: DuplicateGroup;
  kept: ListedFile;
  others: ListedFile[];
  disabled: boolean;
}

function Group({ of: group, kept, others, disabled }: GroupProps) {
  const name = useId();
  const copies = `Copies of ${showName(group.files[0]?.name || group.id)}`;
  return (
    <div className="copies" role={onWindows() ? "radiogroup" : "group"} aria-label={copies}>
      <div className="setting">
        <span>
          <strong>{copies}</strong>
          <small>
            {showCount(group.files.length)} copies of {showSize(group.size_bytes)}: {showSize(freed(group))}{" "}
            to free
          </small>
        </span>
        {onWindows() && (
          <button
            className="button small"
            disabled={disabled}
            onClick={() => askThenMove(others, duplicateFiles.move)}
          >
            Move the other {others.length === 1 ? "copy" : `${showCount(others.length)} copies`} to the
            Recycle Bin
          </button>
        )}
      </div>
      <FirstRows
        items={group.files}
        of="copies"
        rowHeight={50}
        row={(file) => (
          <Copy of={file} group={group.id} name={name} stays={file === kept} disabled={disabled} />
        )}
      />
    </div>
  );
}

interface CopyProps {
  of: ListedFile;
  group: string;
  /** All copies of a group share it: only one can stay. */
  name: string;
  stays: boolean;
  disabled: boolean;
}

function Copy({ of: file, group, name, stays, disabled }: CopyProps) {
  const folder = useFolder("duplicate_files", file.id);
  const changed = file.modified && <time>{showDate(file.modified)}</time>;
  if (!onWindows())
    return (
      <div className="setting">
        <span>
          <FilePath>{file.path}</FilePath>
          {changed && <small>Last changed {changed}</small>}
        </span>
        <CopyPath path={file.path} />
      </div>
    );
  return (
    <label className="setting">
      <input
        type="radio"
        className="tick"
        name={name}
        aria-label={`Keep ${showName(file.path)}`}
        checked={stays}
        disabled={disabled}
        onChange={() => duplicateFiles.keep(group, file.id)}
      />
      <span>
        <FilePath>{file.path}</FilePath>
        <small>
          {stays ? "Kept" : "Goes to the Recycle Bin"}
          {changed && <> · last changed {changed}</>}
        </small>
        <ErrorText>{folder.error}</ErrorText>
      </span>
      <Menu of={file.path} choices={folder.choices} />
    </label>
  );
}
