/** Keeps the first section in sight in its place while those above it get their content, which the web view doesn't by
 * itself. Returns what ends it. */
export function steadyScroll(page: HTMLElement): () => void {
  const view = page.closest<HTMLElement>(".main");
  if (!view) return () => {};
  const top = () => view.getBoundingClientRect().top;
  let first: Element | undefined;
  let place = 0;

  /** Remembers which section is the first in sight, and where. */
  function look() {
    first = [...page.children].find((section) => section.getBoundingClientRect().bottom > top());
    place = first ? first.getBoundingClientRect().top : 0;
  }
  // It tells of changes before they are drawn.
  const observer = new ResizeObserver(() => {
    if (first?.isConnected && view.scrollTop > 0) view.scrollTop += first.getBoundingClientRect().top - place;
    look();
  });
  for (const section of page.children) observer.observe(section);
  view.addEventListener("scroll", look, { passive: true });
  return () => {
    observer.disconnect();
    view.removeEventListener("scroll", look);
  };
}
