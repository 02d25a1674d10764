/** Keeps what people look at in its place while something above it grows or shrinks, which the web view doesn't by
 * itself: what they pressed last, where that is in sight, else the first section there. Returns what ends it. */
export function steadyScroll(page: HTMLElement): () => void {
  const view = page.closest<HTMLElement>(".main");
  if (!view) return () => {};
  let pressed: Element | null = null;
  let kept: Element | undefined;
  let place = 0;

  function isInSight(element: Element) {
    const { top, bottom } = element.getBoundingClientRect();
    const { top: begin, bottom: end } = view!.getBoundingClientRect();
    return element.isConnected && bottom > begin && top < end;
  }
  /** Remembers what to keep, and where it is. */
  function look() {
    kept = pressed && isInSight(pressed) ? pressed : [...page.children].find(isInSight);
    place = kept ? kept.getBoundingClientRect().top : 0;
  }
  function press({ target }: Event) {
    // Its row stays when a button gives way to a question.
    const control = (target as Element).closest("button, summary, label");
    pressed = control && (control.closest("li") ?? control);
    look();
  }
  // It tells of changes before they are drawn.
  const observer = new ResizeObserver(() => {
    // At the top of the page, what comes above a section is to be seen.
    if (kept?.isConnected && (view.scrollTop > 0 || kept === pressed))
      view.scrollTop += kept.getBoundingClientRect().top - place;
    look();
  });
  for (const section of page.children) observer.observe(section);
  view.addEventListener("scroll", look, { passive: true });
  page.addEventListener("click", press, true);
  return () => {
    observer.disconnect();
    view.removeEventListener("scroll", look);
    page.removeEventListener("click", press, true);
  };
}
