import { useEffect } from "react";
import { goTo } from "../core/router";
import { app } from "../stores/app";
import { confirmation } from "../stores/confirmation";
import { NUMBERED_PAGES } from "./navigation";

const TEXT_FIELDS = "textarea, input:not([type=checkbox], [type=radio], [type=button])";

/** The window's keyboard shortcuts: each is Ctrl and one key. */
export function useShortcuts() {
  useEffect(() => {
    addEventListener("keydown", press);
    return () => removeEventListener("keydown", press);
  }, []);
}

function press(event: KeyboardEvent) {
  if (!event.ctrlKey || event.altKey || event.metaKey || confirmation.get().question) return;
  const target = event.target as HTMLElement;
  if (target.isContentEditable || target.matches?.(TEXT_FIELDS)) return;

  const page = event.key === "," ? "/settings" : NUMBERED_PAGES[Number(event.key) - 1];
  if (page) goTo(page);
  else if (event.key.toLowerCase() === "b") app.toggleSidebar();
  else return;
  event.preventDefault();
}
