import { useEffect, useId, useState } from "react";
import type { BackupEntry, BackupStats } from "../../core/features/backups";
import { useStore } from "../../core/store";
import { showCount, showSize } from "../../formats/numbers";
import { ErrorLine, ErrorText } from "../../parts/ErrorText";
import { Icon } from "../../parts/Icon";
import { LongList } from "../../parts/LongList";
import { Notice } from "../../parts/Notice";
import { Skeleton } from "../../parts/Skeleton";
import { backups, backupWork } from "../../stores/backups";
import { BackUpFile } from "./BackUpFile";
import { tellNotMoved, tellPlace } from "./backupSentences";
import { KeptFile } from "./KeptFile";

/** Earlier versions of files, and the way back to them. */
export function Backups() {
  const { value, error } = useStore(backups, (state) => state);
  const told = useStore(backupWork, (state) => state.told);
  const [loading, setLoading] = useState(true);
  const [path, setPath] = useState("");
  const title = useId();

  const load = async () => {
    setLoading(true);
    await backups.fetch();
    setLoading(false);
  };
  useEffect(() => {
    void load();
    return () => backupWork.tell(null);
  }, []);

  const files = value ? byFile(value.entries) : [];
  const failure = error !== null ? `Could not read the backups: ${error}` : null;
  const isListed = files.some(({ id }) => id === told?.path);
  return (
    <section className="section control" id="backups">
      <h2 id={title}>File Backup & Rollback</h2>
      {!value && failure ? (
        <ErrorLine>{failure}</ErrorLine>
      ) : !value ? (
        <Skeleton />
      ) : files.length > 0 ? (
        <Figures of={value.stats} />
      ) : (
        <p>No backups yet. Back up a file to keep versions you can restore.</p>
      )}
      <button className="button small" disabled={loading} onClick={load}>
        {loading ? "Loading..." : "Refresh"}
      </button>
      <div>
        <ErrorText>{value && failure}</ErrorText>
        {value && <Place of={value.stats} />}
        <p>Each press of "Back up" keeps one version. Later changes aren't kept by themselves.</p>
        <BackUpFile path={path} change={setPath} told={isListed ? null : told} />
        {value && (
          <LongList
            items={files}
            rowHeight={120}
            labelledBy={title}
            row={({ id, versions }) => (
              <KeptFile
                path={id}
                versions={versions}
                stats={value.stats}
                told={told?.path === id ? told : null}
                forget={() => setPath((now) => (samePath(now, id) ? "" : now))}
              />
            )}
          />
        )}
      </div>
    </section>
  );
}

function Figures({ of: stats }: { of: BackupStats }) {
  const { total_files: files, total_versions: versions, max_versions: most } = stats;
  return (
    <div className="row counted">
      <p>
        <b>{showCount(files)}</b>
        {files === 1 ? "File" : "Files"} backed up
      </p>
      <p>
        <b>{showCount(versions)}</b>
        {versions === 1 ? "Version" : "Versions"} kept
        {stats.all_kept_for_days === 0 && `, up to ${most} a file`}
      </p>
      <p>
        <b>{showSize(stats.total_size_bytes, "MB")}</b>
        Total size
      </p>
    </div>
  );
}

function Place({ of: stats }: { of: BackupStats }) {
  return (
    <>
      <p className={stats.protected ? undefined : "signed"}>
        {!stats.protected && <Icon name="warning" />}
        {tellPlace(stats)}
      </p>
      {stats.protected && stats.not_moved > 0 && (
        <Notice tone="warning">{tellNotMoved(stats.not_moved)}</Notice>
      )}
    </>
  );
}

/** Each file with its versions, the newest first. */
function byFile(entries: BackupEntry[]): { id: string; versions: BackupEntry[] }[] {
  const files = new Map<string, BackupEntry[]>();
  for (const entry of entries)
    files.set(entry.original_path, [...(files.get(entry.original_path) ?? []), entry]);
  return [...files]
    .map(([id, versions]) => ({ id, versions: versions.sort((a, b) => b.version - a.version) }))
    .sort((a, b) => a.id.localeCompare(b.id));
}

/** Without regard to letter case and to the two kinds of slash. */
function samePath(a: string, b: string): boolean {
  const plain = (path: string) => path.replaceAll("\\", "/").toLowerCase();
  return plain(a) === plain(b);
}
