import { goTo } from "../core/router";
import { isBusy, scan } from "./scan";

/** Starts a scan and shows it. A running one goes on alone. */
export function startScan(type: "quick" | "full" | "recheck") {
  if (isBusy(scan.get())) return;
  void scan.start(type);
  goTo("/scan");
}
