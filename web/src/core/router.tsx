import type { AnchorHTMLAttributes } from "react";
import { createStore, useStore } from "./store";

/** Where the window is: the path of the page's address. */
const place = createStore({ path: location.pathname }, () => ({}));

addEventListener("popstate", () => place.set({ path: location.pathname }));

export function usePath(): string {
  return useStore(place, (state) => state.path);
}

/** Goes to a page of the window: "/scan", or "/health#website" for a section of one that heeds it. */
export function goTo(path: string) {
  if (path !== location.pathname) history.pushState(null, "", path);
  place.set({ path: location.pathname });
}

/** A link to a page of the window. */
export function Link({
  to,
  ...rest
}: { to: string } & Omit<AnchorHTMLAttributes<HTMLAnchorElement>, "href">) {
  return (
    <a
      href={to}
      onClick={(event) => {
        event.preventDefault();
        goTo(to);
      }}
      {...rest}
    />
  );
}
