import { useState } from "react";
import { errorText, invoke } from "../../core/call";
import type { DiskUsage, FolderSize } from "../../core/features/cleanup";
import { onWindows } from "../../core/platform";
import { showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { Menu } from "../../parts/Menu";
import { Ruler } from "../../parts/Ruler";
import { useFolder } from "../../parts/useOpening";
import { Working } from "../../parts/Working";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";

/** How full the drives are, and with what. `analyzed` hears of the drive that people look into. */
export function Disks({ analyzed }: { analyzed(drive: string): void }) {
  const [analyzing, setAnalyzing] = useState(false);
  const [usage, setUsage] = useState<DiskUsage | null>(null);
  const [error, setError] = useState<string | null>(null);

  async function analyze(drive: string) {
    setAnalyzing(true);
    setError(null);
    try {
      setUsage(await invoke("analyze_disk_usage", { root: drive }));
      analyzed(drive);
    } catch (failure) {
      setError(`Could not analyse ${showName(drive)}: ${errorText(failure)}`);
    }
    setAnalyzing(false);
  }

  return (
    <CheckedSection title="Disk Analyzer" id="disks" check={checks.drives} rows={1}>
      {(drives) => (
        <>
          <ul className="measures">
            {drives.map(({ drive, usage_percent, used_bytes, free_bytes }) => (
              <li key={drive}>
                <button className="row" disabled={analyzing} onClick={() => analyze(drive)}>
                  <span>{showName(drive)}</span>
                  <Ruler percent={Math.round(usage_percent)} name={`Used on ${showName(drive)}`} short />
                  <span>
                    {showSize(used_bytes)} used, {showSize(free_bytes)} free
                  </span>
                </button>
              </li>
            ))}
          </ul>
          <ErrorText>{error}</ErrorText>
          {analyzing && <Working>Analyzing disk usage...</Working>}
          {usage && !analyzing && (
            <>
              <h3>Top folders on {showName(usage.drive)}</h3>
              {!onWindows() && (
                <p className="aside">
                  A size counts only the files directly in the folder, not those in the folders below it.
                </p>
              )}
              <ul>
                {usage.top_folders.map((folder) => (
                  <Folder key={folder.path} of={folder} />
                ))}
              </ul>
            </>
          )}
        </>
      )}
    </CheckedSection>
  );
}

function Folder({ of: { path, name, size_bytes } }: { of: FolderSize }) {
  const folder = useFolder("disk", path);
  return (
    <li className="row">
      <span>{showName(name)}</span>
      <span>
        <ErrorText>{folder.error}</ErrorText>
      </span>
      <span className="actions">
        {showSize(size_bytes)}
        <Menu of={name} choices={folder.choices} />
      </span>
    </li>
  );
}
