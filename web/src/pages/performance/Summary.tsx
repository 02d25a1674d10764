import { useStore } from "../../core/store";
import { counted, showSize } from "../../formats/numbers";
import { Ruler } from "../../parts/Ruler";
import { checks } from "../../stores/performance";

/** The figures that lead: how much is in use, what starts, and what could go. */
export function Summary() {
  const memory = useMemory();
  const startup = useStore(checks.startup, (state) => state.value);
  const junk = useStore(checks.junk, (state) => state);
  const percent = memory && Math.round(memory.percent);
  return (
    <dl className="summary">
      <div>
        <dt>Memory</dt>
        <dd className="figure">{percent === null ? "—" : `${percent}%`}</dd>
        <dd>
          <Ruler percent={percent ?? 0} name="Memory" short />
        </dd>
        <dd>{memory ? `${showSize(memory.used)} / ${showSize(memory.total)}` : "—"}</dd>
      </div>
      <div>
        <dt>Startup</dt>
        <dd className="figure">{startup ? startup.filter((item) => item.enabled).length : "—"}</dd>
        <dd>Programs at boot</dd>
      </div>
      <div>
        <dt>Junk Files</dt>
        <dd className="figure">{junk.value ? showSize(junk.value.total_size_bytes) : "—"}</dd>
        <dd>
          {junk.value
            ? `${counted(junk.value.total_files, "file")} found`
            : junk.error !== null
              ? "Could not check"
              : "Not checked"}
        </dd>
      </div>
    </dl>
  );
}

/** As it changes while people look; before the first diagnosis, as it stood when the page opened. */
function useMemory() {
  const first = useStore(checks.memory, (state) => state.value);
  const live = useStore(checks.diagnostics, (state) => state.value);
  if (live) {
    const { memory_usage_percent, memory_used_bytes, memory_total_bytes } = live;
    return { percent: memory_usage_percent, used: memory_used_bytes, total: memory_total_bytes };
  }
  return first && { percent: first.usage_percent, used: first.used_bytes, total: first.total_bytes };
}
