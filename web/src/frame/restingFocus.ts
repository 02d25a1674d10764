/** Gives the keyboard back to a control that was disabled while it worked, unless it has gone on meanwhile. Returns what
 * ends it. */
export function keepRestingFocus(): () => void {
  let byKeyboard = false;
  let resting: HTMLElement | null = null;
  const observer = new MutationObserver(() => {
    if (resting!.matches(":disabled")) return;
    observer.disconnect();
    if (document.activeElement === document.body) resting!.focus({ preventScroll: true });
  });

  function gain({ target }: FocusEvent) {
    observer.disconnect();
    byKeyboard = (target as HTMLElement).matches(":focus-visible");
  }
  function lose({ target }: FocusEvent) {
    resting = target as HTMLElement;
    if (byKeyboard && resting.matches(":disabled"))
      observer.observe(resting, { attributes: true, attributeFilter: ["disabled"] });
  }

  document.addEventListener("focusin", gain);
  document.addEventListener("focusout", lose);
  return () => {
    observer.disconnect();
    document.removeEventListener("focusin", gain);
    document.removeEventListener("focusout", lose);
  };
}
