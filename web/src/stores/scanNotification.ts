import { invoke } from "../core/call";
import { showCount } from "../formats/numbers";
import type { ScanResult } from "./scan";

/** Tells people outside the window what a completed scan found, unless they want no such notifications or play. */
export async function notifyOfScan(result: ScanResult) {
  const [settings, gamingMode] = await Promise.all([
    invoke("get_settings").catch(() => null),
    invoke("get_gaming_mode").catch(() => false),
  ]);
  if (settings?.notify_scans === "false" || gamingMode) return;
  const title = "Scan Complete — Quelvane";
  await invoke("show_notification", { title, body: outcome(result), page: "/scan" }).catch(() => {});
}

function outcome({ filesScanned, findings, notChecked }: ScanResult): string {
  if (filesScanned === 0) return "There were no files to scan, so nothing was checked.";
  const scanned = `Scanned ${showCount(filesScanned)} files.`;
  const found = findings.length;
  if (found === 0 && notChecked > 0)
    return `${scanned} No threats in the files it could read; ${showCount(notChecked)} could not be looked into.`;
  if (found === 0) return `${scanned} No threats found.`;
  const quarantined = findings.filter(({ action }) => action === "quarantined").length;
  if (quarantined === found) return `${scanned} ${found} threat(s) found and quarantined.`;
  return `${scanned} ${found} threat(s) found, ${quarantined} quarantined — open the scan report to review the rest.`;
}
