/** Keeps the keyboard's place: what Tab reaches comes whole into sight, and a control that was disabled while it worked
 * has the focus again, unless that has gone on meanwhile. Returns what ends it. */
export function keepKeyboardPlace(): () => void {
  let byTab = false;
  let byKeyboard = false;
  let resting: HTMLElement | null = null;
  const observer = new MutationObserver(() => {
    if (resting!.matches(":disabled")) return;
    observer.disconnect();
    if (document.activeElement === document.body) resting!.focus({ preventScroll: true });
  });

  const press = ({ key }: KeyboardEvent) => void (byTab = key === "Tab");
  function gain(event: FocusEvent) {
    const target = event.target as HTMLElement;
    observer.disconnect();
    byKeyboard = target.matches(":focus-visible");
    // By itself, the web view shows no more of a field than the line that is typed.
    if (byTab) target.scrollIntoView({ block: "nearest" });
  }
  function lose({ target }: FocusEvent) {
    resting = target as HTMLElement;
    if (byKeyboard && resting.matches(":disabled"))
      observer.observe(resting, { attributes: true, attributeFilter: ["disabled"] });
  }

  document.addEventListener("keydown", press, true);
  document.addEventListener("focusin", gain);
  document.addEventListener("focusout", lose);
  return () => {
    observer.disconnect();
    document.removeEventListener("keydown", press, true);
    document.removeEventListener("focusin", gain);
    document.removeEventListener("focusout", lose);
  };
}
