import type { ReactNode } from "react";

/** Why something failed, in a line below it. */
export function ErrorText({ children }: { children: string | null }) {
  return (
    children && (
      <small className="error" role="alert">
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
