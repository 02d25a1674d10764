import { useState, type ReactNode } from "react";
import { useStore } from "../../core/store";
import { ErrorText } from "../../parts/ErrorText";
import { Skeleton } from "../../parts/Skeleton";
import type { Check, CheckStore } from "../../stores/check";

const ROW_HEIGHT = 32;

interface Props<Value> {
  title: string;
  id?: string;
  check: CheckStore<Value>;
  /** How many rows are to come: as many bars stand there before, and their room is kept. */
  rows: number;
  /** Stands in the first one's place, to say what takes so long. */
  waiting?: ReactNode;
  /** Before the check is made again. */
  refresh?(): void;
  /** Stands beside the way to make the check again. */
  sign?: ReactNode;
  children(value: Value): ReactNode;
}

/** A section for what a check found. People can have it made again. */
export function CheckedSection<Value>(props: Props<Value>) {
  const { title, id, check, rows, waiting, refresh, sign, children } = props;
  const { value, error, running } = useStore<Check<Value>, Check<Value>>(check, (state) => state);
  // When the page opens again it is known how much room it takes.
  const [rowsKept] = useState(value === null ? rows : 0);
  return (
    <section className="section" id={id}>
      <h2>
        {title}
        <small className="under">
          {sign}
          <button
            className="word"
            aria-label={`Refresh ${title}`}
            disabled={running}
            onClick={() => {
              refresh?.();
              void check.run();
            }}
          >
            {running ? "Checking…" : "Refresh"}
          </button>
        </small>
      </h2>
      <div style={{ minHeight: rowsKept * ROW_HEIGHT }}>
        {error !== null && (
          <p>
            <strong>This check did not run</strong>
            <ErrorText>{error}</ErrorText>
          </p>
        )}
        {value !== null ? (
          children(value)
        ) : error === null ? (
          <>
            {running && waiting}
            <Skeleton rows={running && waiting ? rows - 1 : rows} />
          </>
        ) : null}
      </div>
    </section>
  );
}
