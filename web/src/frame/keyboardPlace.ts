/** Keeps the keyboard's place: what Tab reaches comes whole into sight, and a control that was disabled while it worked
 * has the focus again, unless people have gone on meanwhile. Returns what ends it. */
export function keepKeyboardPlace(): () => void {
  let byTab = false;
  let place: HTMLElement | null = null;
  let rested = false;
  const observer = new MutationObserver(() => {
    rested = true;
    comeBack();
  });
  function comeBack() {
    if (rested && !place!.matches(":disabled") && document.activeElement === document.body)
      place!.focus({ preventScroll: true });
  }
  function leave() {
    observer.disconnect();
    rested = false;
  }

  const press = ({ key }: KeyboardEvent) => void (byTab = key === "Tab");
  function gain({ target }: FocusEvent) {
    leave();
    place = target as HTMLElement;
    if (place.matches(":focus-visible")) observer.observe(place, { attributeFilter: ["disabled"] });
    // By itself, the web view shows no more of a field than the line that is typed.
    if (byTab) place.scrollIntoView({ block: "nearest" });
  }
  // The web view takes the focus away late: the control may work again already.
  const lose = () => void setTimeout(comeBack);

  document.addEventListener("keydown", press, true);
  document.addEventListener("pointerdown", leave, true);
  document.addEventListener("focusin", gain);
  document.addEventListener("focusout", lose);
  return () => {
    leave();
    document.removeEventListener("keydown", press, true);
    document.removeEventListener("pointerdown", leave, true);
    document.removeEventListener("focusin", gain);
    document.removeEventListener("focusout", lose);
  };
}
