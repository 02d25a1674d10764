import { useState, type ReactNode } from "react";
import type { ListedFile, SearchCounts } from "../../core/features/cleanup";
import { onWindows } from "../../core/platform";
import { tellLeftOut, tellProgress, type Moved } from "../../formats/fileSearches";
import { showCount, showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ErrorLine } from "../../parts/ErrorText";
import { LongList } from "../../parts/LongList";
import { Notice } from "../../parts/Notice";
import { useInSight } from "../../parts/useInSight";
import { Working } from "../../parts/Working";
import { confirmation } from "../../stores/confirmation";
import type { FileSearch } from "../../stores/fileSearches";

export const tellNotLookedIn = () =>
  onWindows()
    ? "Windows, Program Files and Quelvane's own folders are not looked in, and nothing there is deleted. Links, and files " +
      "OneDrive or another cloud service keeps, are left out: one removed here would be removed wherever it syncs."
    : "Quelvane's own folders are not looked in, and links are left out.";

const CAN_COME_BACK =
  "Files go to the Recycle Bin, where you can take them back. If one is too big for the Recycle Bin, this computer asks " +
  "before deleting it for good.";

interface Props<Found> {
  of: FileSearch<Found>;
  stop(): unknown;
  /** What was found, and how much was looked at. */
  tell(found: Found): { found: string; lookedAt: string };
  /** The files, or null when there are none. */
  children(found: Found): ReactNode;
}

/** How far a search for files is, or what it came to. */
export function SearchResult<Found extends SearchCounts>({ of, stop, tell, children }: Props<Found>) {
  const { running, progress, error, found, moved } = of;
  const notice = useInSight<HTMLDivElement>(moved);
  const notes = found ? tellLeftOut(found) : [];
  const { text, percent } = tellProgress(progress);
  const files = found && !running && children(found);
  return (
    <>
      {running && (
        <Working percent={percent} path={progress?.folder} stop={stop}>
          {text}
        </Working>
      )}
      {error !== null && <ErrorLine>The search did not run: {error}</ErrorLine>}
      {found && !running && (
        <>
          {files && !onWindows() && (
            <p>Quelvane can't move files here. Copy a file's location to find it in your file manager.</p>
          )}
          <p>
            <strong>{tell(found).found}</strong> {tell(found).lookedAt}
          </p>
          {notes.length > 0 && (
            <ul className="aside">
              {notes.map((note) => (
                <li key={note}>{note}</li>
              ))}
            </ul>
          )}
          {moved && (
            <div ref={notice}>
              <MovedNotice of={moved} />
            </div>
          )}
          {files}
        </>
      )}
    </>
  );
}

function MovedNotice({ of: { sentence, lines } }: { of: Moved }) {
  return (
    <Notice role="status" isLong>
      <strong>{sentence}</strong>
      <FirstRows items={lines} of="files" rowHeight={18} row={({ text }) => <small>{text}</small>} />
    </Notice>
  );
}

/** The button that moves files, after a question, and what there is to know before: for Windows alone. */
export function MoveButton({
  disabled,
  press,
  children,
}: {
  disabled: boolean;
  press(): void;
  children: string;
}) {
  if (!onWindows()) return null;
  return (
    <>
      <div className="actions">
        <button className="button small" disabled={disabled} onClick={press}>
          {children}
        </button>
      </div>
      <small className="aside">{CAN_COME_BACK}</small>
    </>
  );
}

export function sizeOf(files: ListedFile[]): string {
  return showSize(files.reduce((bytes, file) => bytes + file.size_bytes, 0));
}

export async function askThenMove(files: ListedFile[], move: (files: ListedFile[]) => Promise<void>) {
  const what =
    files.length === 1 ? showName(files[0]!.name || "this file") : `${showCount(files.length)} files`;
  const yes = await confirmation.ask({
    title: `Move ${what} to the Recycle Bin?`,
    body: `${sizeOf(files)}. ${CAN_COME_BACK}`,
    confirm: "Move to the Recycle Bin",
    tone: "danger",
  });
  if (yes) await move(files);
}

const FIRST = 5;

interface RowsProps<Item> {
  items: Item[];
  /** What they are: "files". */
  of: string;
  rowHeight: number;
  row(item: Item): ReactNode;
}

/** The first few of many rows, and a way to see the others. */
export function FirstRows<Item extends { id: string }>({ items, of, rowHeight, row }: RowsProps<Item>) {
  const [all, setAll] = useState(false);
  return (
    <>
      <LongList items={all ? items : items.slice(0, FIRST)} rowHeight={rowHeight} row={row} />
      {items.length > FIRST && !all && (
        <button className="word" onClick={() => setAll(true)}>
          Show all {showCount(items.length)} {of}
        </button>
      )}
    </>
  );
}
