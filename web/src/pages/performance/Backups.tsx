import { invoke } from "../../core/call";
import type { BackupStatusInfo } from "../../core/features/performance";
import { onWindows } from "../../core/platform";
import { isDate, showDate, showDateAndTime, showTime } from "../../formats/dates";
import { counted, showCount, showSize } from "../../formats/numbers";
import { ErrorText } from "../../parts/ErrorText";
import { useOpening } from "../../parts/useOpening";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";

/** The earlier versions of people's files that are kept, and the system's own restore points. */
export function Backups() {
  return (
    <CheckedSection title="System Backup Status" check={checks.backup} rows={onWindows() ? 5 : 3}>
      {(backups) => (
        <>
          <dl className="figures">
            <div>
              <dt>
                Files Backed Up
                <small>{counted(backups.versions, "version")} kept</small>
              </dt>
              <dd>{showCount(backups.files_backed_up)}</dd>
            </div>
            <div>
              <dt>Space Used</dt>
              <dd>{showSize(backups.total_size_bytes)}</dd>
            </div>
            <div>
              <dt>
                Latest Backup
                {backups.latest_backup_at && <small>{showTime(backups.latest_backup_at)}</small>}
              </dt>
              <dd>{backups.latest_backup_at ? showDate(backups.latest_backup_at) : "None yet"}</dd>
            </div>
          </dl>
          <p className="aside">
            What File Backup & Rollback on the Protection page keeps on this computer.
            {!backups.complete &&
              " Not all of its folder could be counted (it took over 5 seconds, or part of it could not be read), so there " +
                "may be more than this."}
          </p>
          {onWindows() && <RestorePoints of={backups} />}
        </>
      )}
    </CheckedSection>
  );
}

const FEW = 5;

function RestorePoints({
  of: { restore_points_status: status, restore_points: points },
}: {
  of: BackupStatusInfo;
}) {
  const settings = useOpening(() => invoke("open_system_protection"));
  const name = "Windows System Restore";
  if (status === "admin_only")
    return (
      <div className="setting">
        <span>
          <strong>{name}</strong>
          <small>
            Windows shows its restore points to an administrator only, so Quelvane cannot list them here.
            Windows' System Protection shows them, and whether System Restore is on.
          </small>
          <ErrorText>{settings.error}</ErrorText>
        </span>
        <button className="button small" onClick={settings.open}>
          Open System Protection
        </button>
      </div>
    );
  if (status !== "listed")
    return (
      <div className="row">
        <span>{name}</span>
        <span>This computer did not answer when asked for its restore points. Try the refresh button.</span>
      </div>
    );
  return (
    <ul>
      <li className="row">
        <span>{name}</span>
        <span>{points.length === 0 && "Windows has no restore points on this computer."}</span>
        <span>{counted(points.length, "restore point")}</span>
      </li>
      {points.slice(0, FEW).map(({ sequence_number, creation_time, description }) => (
        <li key={sequence_number} className="row">
          <span>
            {isDate(creation_time) ? showDateAndTime(creation_time) : "This computer did not say when"}
          </span>
          <span>{description}</span>
        </li>
      ))}
      {points.length > FEW && (
        <li className="row">
          <span className="quiet">
            The newest {FEW} of {points.length}.
          </span>
        </li>
      )}
    </ul>
  );
}
