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
