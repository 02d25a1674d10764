import type { PlatformInfo } from "../core/features/app";
import type { IconName } from "../parts/Icon";

interface Destination {
  label: string;
  path: string;
  icon: IconName;
  windowsOnly?: true;
}

const DESTINATIONS: Destination[] = [
  { label: "Dashboard", path: "/", icon: "dashboard" },
  { label: "Scan", path: "/scan", icon: "scan" },
  { label: "Protection", path: "/protection", icon: "protection" },
  { label: "Web Protection", path: "/web-protection", icon: "web", windowsOnly: true },
  { label: "Quarantine", path: "/quarantine", icon: "quarantine" },
  { label: "Firewall", path: "/firewall", icon: "firewall" },
  { label: "Privacy", path: "/privacy", icon: "privacy" },
  { label: "What's Watching", path: "/watching", icon: "watching", windowsOnly: true },
  { label: "Performance", path: "/performance", icon: "performance", windowsOnly: true },
  { label: "Usage", path: "/usage", icon: "usage", windowsOnly: true },
  { label: "Device Health", path: "/health", icon: "health", windowsOnly: true },
  { label: "Software Updates", path: "/software", icon: "software", windowsOnly: true },
  { label: "Settings", path: "/settings", icon: "settings" },
];

/** The pages that the sidebar lists on a system. Every page exists on every system. */
export function destinations(os: PlatformInfo["os"]): Destination[] {
  return DESTINATIONS.filter((each) => !each.windowsOnly || os === "windows");
}

/** Whether the sidebar leads to a page. */
export function isInSidebar(path: string, os: PlatformInfo["os"]): boolean {
  return path === "/whats-new" || destinations(os).some((each) => each.path === path);
}

/** The pages that Ctrl+1, Ctrl+2 and so on open. */
export const NUMBERED_PAGES = [
  "/",
  "/scan",
  "/protection",
  "/quarantine",
  "/firewall",
  "/privacy",
  "/performance",
  "/settings",
];
