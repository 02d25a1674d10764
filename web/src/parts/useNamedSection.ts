import { useLayoutEffect } from "react";

/** Shows the section that the way to this page named, as in "/health#website": again once `complete`, where what stands
 * above it comes later. The keyboard begins there, in its field if it has one. */
export function useNamedSection(complete = true) {
  useLayoutEffect(() => {
    const section = document.getElementById(location.hash.slice(1));
    if (!section) return;
    section.scrollIntoView();
    // Whoever has gone on meanwhile is left alone.
    if (!document.activeElement?.contains(section)) return;
    section.tabIndex = -1;
    (section.querySelector<HTMLElement>(".field") ?? section).focus({ preventScroll: true });
  }, [complete]);
}
