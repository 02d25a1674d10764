import { useEffect } from "react";
import { goTo } from "../core/router";
import { app } from "../stores/app";
import { confirmation } from "../stores/confirmation";
import { scan } from "../stores/scan";
import { startScan } from "../stores/startScan";
import { NUMBERED_PAGES } from "./navigation";

const TEXT_FIELDS = "textarea, input:not([type=checkbox], [type=radio], [type=button])";

/** The window's keyboard shortcuts: Escape stops a scan, Alt+Left goes back, the others are Ctrl and one key. */
export function useShortcuts() {
  useEffect(() => {
    addEventListener("keydown", press);
    return () => removeEventListener("keydown", press);
  }, []);
}

function press(event: KeyboardEvent) {
  if (confirmation.get().question) return;
  if (event.key === "Escape" && scan.get().status === "scanning") void scan.cancel();
  if (event.altKey && event.key === "ArrowLeft") document.querySelector<HTMLElement>(".back a")?.click();
  if (!event.ctrlKey || event.altKey || event.metaKey) return;
  const target = event.target as HTMLElement;
  if (target.isContentEditable || target.matches?.(TEXT_FIELDS)) return;

  const key = event.key.toLowerCase();
  const page = event.key === "," ? "/settings" : NUMBERED_PAGES[Number(event.key) - 1];
  if (page) goTo(page);
  else if (key === "b") app.toggleSidebar();
  else if (key === "q") startScan("quick");
  else if (key === "f") startScan("full");
  else return;
  event.preventDefault();
}
