import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { ErrorText } from "../../parts/ErrorText";
import { ItemGroup } from "../../parts/ItemGroup";
import type { createWatching } from "../../stores/watching";
import { KINDS, undoLabel } from "./sentences";
import { ROW_HEIGHT, ToldItem } from "./ToldItem";

/** What can be put back. */
export function Removed({ watching }: { watching: ReturnType<typeof createWatching> }) {
  const { removed, removing, undoing, notPutBack } = useStore(watching, (state) => state);
  if (removed.length === 0) return null;
  return (
    <ItemGroup
      title="Removed from here"
      note="Each was kept exactly as it was before it was removed. Undo puts it back, unless something new has taken its place."
      items={removed}
      rowHeight={ROW_HEIGHT}
      row={(item) => (
        <ToldItem
          item={item}
          aside={<span className="severity">{KINDS[item.kind]}</span>}
          actions={
            <button
              className="button small"
              disabled={undoing !== null || removing.length > 0}
              onClick={() => watching.undo(item)}
            >
              {undoing === item.id ? "Putting it back…" : undoLabel(item)}
            </button>
          }
        >
          <p>
            Removed {showDateAndTime(item.removed_at)}
            {item.watching ? ", while it could still watch this computer." : "."}
          </p>
          <ErrorText>{notPutBack[item.id] ? `Not put back: ${notPutBack[item.id]}` : null}</ErrorText>
        </ToldItem>
      )}
    />
  );
}
