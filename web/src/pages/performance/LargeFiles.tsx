import type { ListedFile } from "../../core/features/cleanup";
import { onWindows } from "../../core/platform";
import { useStore } from "../../core/store";
import { showDate } from "../../formats/dates";
import { tellLargeFiles } from "../../formats/fileSearches";
import { showCount, showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ChoiceSetting } from "../../parts/ChoiceSetting";
import { CopyPath } from "../../parts/CopyButton";
import { ErrorText } from "../../parts/ErrorText";
import { FilePath } from "../../parts/FilePath";
import { Menu } from "../../parts/Menu";
import { useFolder } from "../../parts/useOpening";
import { largeFiles } from "../../stores/fileSearches";
import { askThenMove, FirstRows, MoveButton, SearchResult, sizeOf, tellNotLookedIn } from "./SearchResult";

/** In megabytes. */
const SIZES = { "50": "50 MB", "100": "100 MB", "500": "500 MB", "1024": "1 GB", "5120": "5 GB" };

/** The search for large files. `drive` is the one that its first button looks through: the drive that people looked
 * at last. */
export function LargeFiles({ drive }: { drive: string | null }) {
  const search = useStore(largeFiles, (state) => state);
  const { running, moving, megabytes, chosen } = search;
  return (
    <section className="section" id="large">
      <h2>Large files</h2>
      <div>
        <ChoiceSetting
          name="Over"
          label="Smallest size"
          choices={SIZES}
          value={String(megabytes) as keyof typeof SIZES}
          change={(size) => largeFiles.set({ megabytes: Number(size) })}
          disabled={running}
        />
        <small className="aside">{tellNotLookedIn()}</small>
        <div className="actions">
          <button
            className="button small"
            disabled={running || moving || drive === null}
            onClick={() => largeFiles.find(drive)}
          >
            Find on {drive === null ? "a drive" : showName(drive)}
          </button>
          {onWindows() && (
            <button
              className="button small"
              disabled={running || moving}
              onClick={() => largeFiles.find(null)}
            >
              Choose a folder…
            </button>
          )}
        </div>
        <SearchResult of={search} stop={largeFiles.stop} tell={tellLargeFiles}>
          {({ files }) => {
            if (files.length === 0) return null;
            const going = files.filter(({ id }) => chosen.includes(id));
            return (
              <>
                <FirstRows
                  items={files}
                  of="files"
                  rowHeight={50}
                  row={(file) => <Row of={file} chosen={chosen.includes(file.id)} disabled={moving} />}
                />
                <MoveButton
                  disabled={going.length === 0 || moving}
                  press={() => askThenMove(going, largeFiles.move)}
                >
                  {going.length === 0
                    ? "Choose files to move to the Recycle Bin"
                    : `Move ${showCount(going.length)} to the Recycle Bin (${sizeOf(going)})`}
                </MoveButton>
              </>
            );
          }}
        </SearchResult>
      </div>
    </section>
  );
}

function Row({ of: file, chosen, disabled }: { of: ListedFile; chosen: boolean; disabled: boolean }) {
  const folder = useFolder("large_files", file.id);
  const told = (
    <>
      <span>
        <strong>
          <FilePath>{file.name}</FilePath>
        </strong>
        <small>
          <FilePath>{file.folder}</FilePath>
        </small>
        <ErrorText>{folder.error}</ErrorText>
      </span>
      <span className="figure">
        {showSize(file.size_bytes)}
        {file.modified && (
          <small>
            <time>{showDate(file.modified)}</time>
          </small>
        )}
      </span>
    </>
  );
  if (!onWindows())
    return (
      <div className="setting">
        {told}
        <CopyPath path={file.path} />
      </div>
    );
  return (
    <label className="setting">
      <input
        type="checkbox"
        className="tick"
        aria-label={`Choose ${showName(file.name)}`}
        checked={chosen}
        disabled={disabled}
        onChange={(event) => largeFiles.choose(file.id, event.target.checked)}
      />
      {told}
      <Menu of={file.name} choices={folder.choices} />
    </label>
  );
}
