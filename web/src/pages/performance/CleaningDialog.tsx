import type { JunkCleaned } from "../../core/features/cleanup";
import { counted, showSize } from "../../formats/numbers";
import { Dialog } from "../../parts/Dialog";
import { Ruler } from "../../parts/Ruler";
import type { Outcome } from "./sentences";

export interface Cleaning {
  /** What was to be deleted. */
  files: number;
  bytes: number;
  /** Null until the core tells how far it is. */
  progress: JunkCleaned | null;
  /** What it came to; null while it goes on. */
  ended: Outcome | null;
}

/** How a clean of junk files goes. Closed, it goes on all the same. */
export function CleaningDialog({ of: cleaning, close }: { of: Cleaning; close(): void }) {
  const { files, bytes, ended } = cleaning;
  return (
    <Dialog
      title={ended ? ended.headline : "Cleaning junk files"}
      sign={ended ? (ended.ok ? "good" : "warning") : undefined}
      onDismiss={close}
    >
      {!ended && (
        <>
          <p>
            Deleting {counted(files, "file")} ({showSize(bytes)}).
          </p>
          <Ruler percent={percentOf(cleaning)} name="How far the clean has got" short />
        </>
      )}
      <p role="status">{ended ? ended.detail : tellProgress(cleaning)}</p>
      <div className="actions">
        <button className="button" onClick={close}>
          {ended ? "Done" : "Hide"}
        </button>
      </div>
    </Dialog>
  );
}

function tellProgress({ progress }: Cleaning): string {
  if (!progress) return "Starting…";
  const { files_cleaned, bytes_freed } = progress;
  return `${counted(files_cleaned, "file")} deleted · ${showSize(bytes_freed)} freed`;
}

function percentOf({ files, bytes, progress }: Cleaning): number {
  if (!progress) return 0;
  const { bytes_freed, bytes_left, files_cleaned, files_left } = progress;
  const share = bytes > 0 ? (bytes_freed + bytes_left) / bytes : (files_cleaned + files_left) / files;
  return Math.min(100, Math.round(100 * share));
}
