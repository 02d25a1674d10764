import type { AnchorHTMLAttributes } from "react";
import { createStore, useStore } from "./store";

/** Where the window is: the path of the page's address, and the page that led there. */
const here = () => ({ path: location.pathname, from: (history.state?.from ?? null) as string | null });
const place = createStore(here(), () => ({}));

addEventListener("popstate", () => place.set(here()));

export function usePath(): string {
  return useStore(place, (state) => state.path);
}

/** Goes to a page of the window: "/scan", or "/health#website" for a section of one that heeds it. */
export function goTo(path: string) {
  if (path !== location.pathname) history.pushState({ from: location.pathname }, "", path);
  place.set(here());
}

/** A link back to the page that led to this one, or to the Dashboard where none did. */
export function BackLink(props: Omit<AnchorHTMLAttributes<HTMLAnchorElement>, "href" | "onClick">) {
  const from = useStore(place, (state) => state.from);
  return (
    <a
      href={from ?? "/"}
      onClick={(event) => {
        event.preventDefault();
        if (from === null) goTo("/");
        else history.back();
      }}
      {...props}
    />
  );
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
