import { useLayoutEffect } from "react";

/** Shows the section that the way to this page named, as in "/health#website": again once `complete`, where what stands
 * above it comes later. */
export function useNamedSection(complete = true) {
  useLayoutEffect(() => document.getElementById(location.hash.slice(1))?.scrollIntoView(), [complete]);
}
