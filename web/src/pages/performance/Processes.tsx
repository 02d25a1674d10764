import { useRef, useState } from "react";
import type { EndProcessOutcome, ProcessInfo } from "../../core/features/performance";
import { onWindows } from "../../core/platform";
import { showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { Icon } from "../../parts/Icon";
import { endProcess } from "../../stores/endProcess";
import { SHOWN_PROCESSES } from "../../stores/performance";

interface Props {
  list: ProcessInfo[];
  figure: "cpu" | "memory";
  /** Says what came of ending one. */
  ended(outcome: EndProcessOutcome): void;
}

const keyOf = (process: ProcessInfo) => `${process.pid} ${process.started_at}`;

/** The processes that need most. They keep their places while the pointer or the keyboard is on them, or one is being
 * ended: otherwise another could be hit. */
export function Processes({ list, figure, ended }: Props) {
  const [pointedAt, setPointedAt] = useState(false);
  const [reached, setReached] = useState(false);
  const [asked, setAsked] = useState<string | null>(null);
  const shown = useRef(list);
  if (!pointedAt && !reached && asked === null) shown.current = list;
  const place = useRef<HTMLUListElement>(null);

  /** Takes the question away, and keeps the keyboard here. */
  function answered() {
    place.current!.focus({ preventScroll: true });
    setAsked(null);
  }
  async function end(process: ProcessInfo) {
    answered();
    ended(await endProcess(process));
  }

  return (
    <ul
      ref={place}
      tabIndex={-1}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      onFocus={({ target }) => setReached(target.matches(":focus-visible"))}
      onBlur={() => setReached(false)}
    >
      {shown.current.slice(0, SHOWN_PROCESSES).map((process) => {
        const key = keyOf(process);
        const name = showName(process.name);
        if (asked === key)
          return (
            <li key={key} className="setting">
              <span>
                <strong>End {name}?</strong> Anything unsaved in it is lost.
              </span>
              <span className="actions">
                <button className="button small" autoFocus onClick={answered}>
                  Cancel
                </button>
                <button className="button small danger" onClick={() => end(process)}>
                  End now
                </button>
              </span>
            </li>
          );
        return (
          <li key={key} className="row">
            <span>{name}</span>
            <span>PID {process.pid}</span>
            <span className="actions">
              <span>
                {figure === "memory" ? (
                  showSize(process.memory_bytes)
                ) : (
                  <span className={process.cpu_percent > 20 ? "severity critical" : undefined}>
                    {process.cpu_percent.toFixed(1)}% CPU
                  </span>
                )}
              </span>
              {!onWindows() ? null : process.can_end ? (
                <button className="button small" aria-label={`End ${name}`} onClick={() => setAsked(key)}>
                  End
                </button>
              ) : (
                <span className="held" role="img" title="Part of the system or Quelvane: not ended from here">
                  <Icon name="lock" />
                </span>
              )}
            </span>
          </li>
        );
      })}
    </ul>
  );
}
