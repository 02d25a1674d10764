import type { CSSProperties } from "react";

/** How far a download is. */
export function DownloadProgress({ percent }: { percent: number }) {
  return (
    <span className="loaded">
      <span
        className="progress"
        role="progressbar"
        aria-label="Download progress"
        aria-valuenow={percent}
        style={{ "--done": `${percent}%` } as CSSProperties}
      />
      {percent}%
    </span>
  );
}
