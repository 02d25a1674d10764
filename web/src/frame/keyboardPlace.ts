/** What Tab stops at. */
const STOPS = ["a[href]", "button:enabled", "input:enabled", "summary", "[tabindex='0']"]
  .map((each) => `${each}:not([tabindex='-1'], [type='radio']:not(:checked))`)
  .join();
/** Gives whoever takes the focus by itself the time to do so. */
const SOON_MS = 50;

/** Keeps the keyboard's place: what Tab reaches comes whole into sight, and a control that was disabled while it worked
 * has the focus again, unless people have gone on meanwhile. Where it is taken out, what follows has the focus. Returns
 * what ends it. */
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
  const removals = new MutationObserver((changes) => {
    if (place!.isConnected) return;
    const change = changes.find(({ removedNodes }) => [...removedNodes].some((gone) => gone.contains(place)));
    if (change) setTimeout(goOn, SOON_MS, change);
  });
  function leave() {
    observer.disconnect();
    removals.disconnect();
    rested = false;
  }

  function press({ code, shiftKey }: KeyboardEvent) {
    byTab = code === "Tab"; // with Shift, the web view gives its key no name
    if (byTab) setTimeout(goAround, 0, shiftKey);
  }
  function gain({ target }: FocusEvent) {
    leave();
    place = target as HTMLElement;
    if (place.matches(":focus-visible")) {
      observer.observe(place, { attributeFilter: ["disabled"] });
      removals.observe(document.body, { childList: true, subtree: true });
    }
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

/** Behind its last control the web view leaves the page, and there is nothing else in the window. */
function goAround(backwards: boolean) {
  if (document.activeElement !== document.body) return;
  const stops = stopsIn(document);
  (backwards ? stops.reverse() : stops).some(takesFocus);
}

/** To what now stands in the place of what was removed, or else to what stands before it. */
function goOn({ target, previousSibling: before }: MutationRecord) {
  if (document.activeElement !== document.body) return;
  const isBehind = (stop: Element) =>
    !before || before.compareDocumentPosition(stop) === Node.DOCUMENT_POSITION_FOLLOWING;
  const stops = stopsIn(target as Element);
  const near = [...stops.filter(isBehind), ...stops.filter((stop) => before?.contains(stop))];
  if (!near.some(takesFocus)) document.querySelector("main")?.focus();
}

const stopsIn = (part: ParentNode) => [...part.querySelectorAll<HTMLElement>(STOPS)];

function takesFocus(stop: HTMLElement): boolean {
  stop.focus();
  return document.activeElement === stop;
}
