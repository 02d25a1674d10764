import type { AnchorHTMLAttributes } from "react";
import { createStore, useStore } from "./store";

/** Where people were on a page when they left it by a link. */
interface Left {
  to: string;
  scrollTop: number;
}

/** Where the window is: the path of the page's address, the page that led there, and where people left it before. */
const here = () => ({
  path: location.pathname,
  from: (history.state?.from ?? null) as string | null,
  left: (history.state?.left ?? null) as Left | null,
});
const place = createStore(here(), () => ({}));

addEventListener("popstate", () => place.set(here()));

export function usePath(): string {
  return useStore(place, (state) => state.path);
}

/** Goes to a page of the window: "/scan", or "/health#website" for a section of one that heeds it. */
export function goTo(path: string) {
  if (path !== location.pathname) {
    const left: Left = { to: path, scrollTop: document.querySelector("main")?.scrollTop ?? 0 };
    history.replaceState({ ...history.state, left }, "");
    history.pushState({ from: location.pathname }, "", path);
  }
  place.set(here());
}

/** Has the keyboard begin with a page that opens. A page that people had left stands where it stood, with the keyboard at
 * the link that led away. */
export function returnToPlace(main: HTMLElement) {
  const { left } = place.get();
  const link = [...main.querySelectorAll("a")].find((each) => each.getAttribute("href") === left?.to);
  (link ?? main).focus({ preventScroll: true });
  if (left) main.scrollTop = left.scrollTop;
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
