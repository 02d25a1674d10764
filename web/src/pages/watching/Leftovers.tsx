import type { Leftover } from "../../core/features/watching";
import { useStore } from "../../core/store";
import { ItemGroup } from "../../parts/ItemGroup";
import type { createWatching } from "../../stores/watching";
import { askToRemoveAll } from "./askToRemoveAll";
import { ACTIONS, isRemovable, KINDS, SCOPES, tellLeftoverRemoval } from "./sentences";
import { ROW_HEIGHT, ToldItem } from "./ToldItem";

interface Props {
  watching: ReturnType<typeof createWatching>;
  leftovers: Leftover[];
}

/** What removed programs left in the settings. */
export function Leftovers({ watching, leftovers }: Props) {
  const removing = useStore(watching, (state) => state.removing);
  const removable = leftovers.filter(isRemovable);

  async function removeAll() {
    if (await askToRemoveAll("left behind", removable)) await watching.remove("leftovers", removable);
  }

  return (
    <ItemGroup
      title="Left behind by removed programs"
      note="Settings that still point at programs that are no longer here. Nothing in them runs, but some can get in the way: a proxy that is not there stops pages loading."
      items={leftovers}
      rowHeight={ROW_HEIGHT}
      empty={<p className="record told wide">Nothing left behind was found.</p>}
      row={(leftover) => (
        <ToldItem
          item={leftover}
          aside={
            <>
              <span className="severity">{KINDS[leftover.kind]}</span>
              <small className="quiet">{SCOPES[leftover.scope]}</small>
            </>
          }
          actions={
            (leftover.removal.by === "here" || leftover.removal.by === "admin") && (
              <button
                className="button small"
                disabled={removing.length > 0}
                onClick={() => watching.remove("leftovers", [leftover])}
              >
                {removing.includes(leftover.id) ? "Removing…" : ACTIONS[leftover.removal.by]}
              </button>
            )
          }
        >
          <p>{leftover.effect}</p>
          <small className="quiet">{tellLeftoverRemoval(leftover.removal)}</small>
        </ToldItem>
      )}
    >
      {removable.length > 1 && (
        <button className="button small" disabled={removing.length > 0} onClick={removeAll}>
          Remove all ({removable.length})
        </button>
      )}
    </ItemGroup>
  );
}
