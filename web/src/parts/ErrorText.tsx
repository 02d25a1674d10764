import type { ReactNode, Ref } from "react";

/** Why something failed, in a line below it. */
export function ErrorText({ children, ref }: { children: string | null; ref?: Ref<HTMLElement> }) {
  return (
    children && (
      <small className="error" role="alert" ref={ref}>
        {children}
      </small>
    )
  );
}

/** The same in a paragraph of its own. */
export function ErrorLine({ children }: { children: ReactNode }) {
  return (
    children && (
      <p className="error" role="alert">
        {children}
      </p>
    )
  );
}
