import type { ReactNode } from "react";
import type { Answer } from "../stores/answer";
import { ErrorLine } from "./ErrorText";
import { Skeleton } from "./Skeleton";

interface Props<Value> {
  answer: Pick<Answer<Value>, "value" | "error">;
  fetch(): unknown;
  children(value: Value): ReactNode;
}

/** What the core answered. Before the first answer it waits, or says why there is none and tries again. */
export function Answered<Value>({ answer: { value, error }, fetch, children }: Props<Value>) {
  if (value !== null) return children(value);
  if (error === null) return <Skeleton />;
  return (
    <div className="setting">
      <ErrorLine>{error}</ErrorLine>
      <button className="button small" onClick={() => fetch()}>
        Try again
      </button>
    </div>
  );
}
