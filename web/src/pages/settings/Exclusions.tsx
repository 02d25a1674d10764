import { useEffect, useState } from "react";
import { invoke } from "../../core/call";
import type { Exclusion, FoundFile } from "../../core/features/findings";
import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { showFate } from "../../formats/detections";
import { counted } from "../../formats/numbers";
import { liesIn, nameOf, showName } from "../../formats/paths";
import { Answered } from "../../parts/Answered";
import { ErrorText } from "../../parts/ErrorText";
import { FilePath } from "../../parts/FilePath";
import { firstClick } from "../../parts/firstClick";
import { LongList } from "../../parts/LongList";
import { Menu } from "../../parts/Menu";
import { Notice } from "../../parts/Notice";
import { useFolder } from "../../parts/useOpening";
import { checkAnew } from "../../stores/decideAgain";
import { carriedOver, exclusions, mayExclude } from "../../stores/exclusions";
import { foundFiles } from "../../stores/foundFiles";

const fetchBoth = () => Promise.all([exclusions.fetch(), carriedOver.fetch()]);

/** What scans leave out, and what people marked safe. */
export function Exclusions() {
  const answer = useStore(exclusions, (state) => state);
  const files = useStore(foundFiles, (state) => state.value);
  /** What people removed last. */
  const [released, setReleased] = useState<Exclusion | null>(null);
  // What was refused on an earlier visit is no news.
  useEffect(() => exclusions.set({ refused: null }), []);
  useEffect(() => void fetchBoth(), []);

  async function exclude() {
    setReleased(null);
    let excluded = false;
    await exclusions.change(async () => {
      const folder = await invoke("choose_folder_to_exclude");
      if (folder === null || !(await mayExclude(folder))) return;
      await invoke("add_excluded_folder", { folder });
      excluded = true;
    });
    // A check settles what was found there and still waits.
    if (excluded) await checkAnew().catch(() => {});
  }

  async function remove(exclusion: Exclusion) {
    setReleased(null);
    if (!(await exclusions.change(() => invoke("remove_exclusion", { id: exclusion.id })))) return;
    await foundFiles.fetch();
    setReleased(exclusion);
    // While another scan runs, what was found there waits for a decision.
    await checkAnew().catch(() => {});
  }

  return (
    <section className="section">
      <h2 id="exclusions">Exclusions</h2>
      <div>
        <div className="setting">
          <span>
            Files you marked safe, and folders that are never scanned
            {answer.value?.some(({ kind }) => kind === "file") && (
              <small>
                A file taken off this list is checked again, and quarantined if it is a known threat.
              </small>
            )}
            <small role="status">{released && tellReleased(released, answer.value ?? [], files ?? [])}</small>
            <ErrorText>{answer.refused}</ErrorText>
          </span>
          <button className="button small" onClick={firstClick(exclude)}>
            Exclude a folder
          </button>
        </div>
        <CarriedOver />
        <Answered answer={answer} fetch={fetchBoth}>
          {(list) =>
            list.length === 0 ? (
              <p className="quiet">
                Nothing is excluded. Use “Not a threat” on a scan result to mark a file safe.
              </p>
            ) : (
              <LongList
                labelledBy="exclusions"
                rowHeight={50}
                items={list}
                row={(exclusion) => (
                  <Excluded
                    exclusion={exclusion}
                    isFormer={list.find(({ path }) => path === exclusion.path) !== exclusion}
                    remove={() => remove(exclusion)}
                  />
                )}
              />
            )
          }
        </Answered>
      </div>
    </section>
  );
}

function tellReleased({ kind, path, sha256 }: Exclusion, list: Exclusion[], files: FoundFile[]): string {
  const name = showName(nameOf(path));
  // It may be listed twice, lie in another excluded folder, or hold the same as another file.
  const other = list.find((each) => (each.kind === "folder" ? liesIn(path, each.path) : each.sha256 === sha256));
  if (other) return `${name} is still excluded, as ${showName(other.path)} is in this list.`;
  const released = `${name} is no longer excluded.`;
  if (kind === "folder")
    return `${released} What arrived there meanwhile is checked by the next scan that looks there.`;
  const file = files.find((each) => each.path === path);
  // One that came back from quarantine under another name isn't among them.
  return file
    ? `${released} ${showFate(file) ?? "Waits for a decision"}.`
    : `${released} It is checked by the next scan that looks there.`;
}

interface ExcludedProps {
  exclusion: Exclusion;
  /** The same file was marked safe again since, with other content. */
  isFormer: boolean;
  remove(): unknown;
}

function Excluded({ exclusion: { id, kind, path, added_at }, isFormer, remove }: ExcludedProps) {
  const folder = useFolder("exclusion", id);
  const safe = isFormer ? "The same file as it was before: marked safe" : "File marked safe as it was";
  return (
    <div className="setting">
      <div>
        <FilePath>{path}</FilePath>
        <small>{kind === "folder" ? "Folder not scanned" : `${safe} on ${showDateAndTime(added_at)}`}</small>
        <ErrorText>{folder.error}</ErrorText>
      </div>
      <button className="button small" aria-label={`Remove ${showName(path)}`} onClick={firstClick(remove)}>
        Remove
      </button>
      <Menu of={nameOf(path)} choices={folder.choices} />
    </div>
  );
}

/** Exclusions that are not in force since the protection service runs, until people say what becomes of them. */
function CarriedOver() {
  const rows = useStore(carriedOver, (state) => state.value);
  if (!rows || rows.length === 0) return null;

  async function settle(command: "keep_carried_over_exclusions" | "forget_carried_over_exclusions") {
    await exclusions.change(() => invoke(command));
    await carriedOver.fetch();
  }

  return (
    <Notice tone="warning" isLong>
      <p>
        <strong>
          {counted(rows.length, "exclusion")} from before this update {rows.length === 1 ? "is" : "are"} not
          in force
        </strong>
      </p>
      <p>
        Protection now runs for this whole computer, so an exclusion needs an administrator. Until then these
        are scanned like anything else. This computer will ask for permission without naming them, so check
        them here.
      </p>
      {rows.map(({ id, path }) => (
        <FilePath key={id}>{path}</FilePath>
      ))}
      <div className="actions">
        <button className="button small" onClick={() => settle("keep_carried_over_exclusions")}>
          Keep them
        </button>
        <button className="button small" onClick={() => settle("forget_carried_over_exclusions")}>
          Forget them
        </button>
      </div>
    </Notice>
  );
}
