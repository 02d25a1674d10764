import { useEffect, useRef } from "react";

/** For a part of the page with news: each time they change, it comes into sight. It may stand far from what was pressed. */
export function useInSight<Part extends HTMLElement>(news: unknown) {
  const part = useRef<Part>(null);
  const before = useRef(news);
  useEffect(() => {
    if (news && news !== before.current) part.current?.scrollIntoView({ block: "nearest" });
    before.current = news;
  }, [news]);
  return part;
}
