import { useEffect, useState, type ComponentType } from "react";
import Dashboard from "../pages/dashboard/Dashboard";
import { Skeleton } from "../parts/Skeleton";

/** Every page but the dashboard, by its path. Each is a script of its own, loaded when it is first shown. */
const LOADERS: Record<string, () => Promise<{ default: ComponentType }>> = {
  "/scan": () => import("../pages/scan/ScanPage"),
  "/protection": () => import("../pages/protection/ProtectionPage"),
  "/quarantine": () => import("../pages/quarantine/QuarantinePage"),
  "/threat": () => import("../pages/threat/ThreatPage"),
  "/firewall": () => import("../pages/firewall/FirewallPage"),
  "/privacy": () => import("../pages/privacy/PrivacyPage"),
  "/performance": () => import("../pages/performance/PerformancePage"),
  "/usage": () => import("../pages/usage/UsagePage"),
  "/health": () => import("../pages/health/DeviceHealthPage"),
  "/software": () => import("../pages/software/SoftwareUpdatesPage"),
  "/watching": () => import("../pages/watching/WatchingPage"),
  "/web-protection": () => import("../pages/web-protection/WebProtectionPage"),
  "/settings": () => import("../pages/settings/SettingsPage"),
  "/whats-new": () => import("../pages/whats-new/WhatsNewPage"),
};

/** The window begins with the dashboard, so that comes with it. */
const loaded = new Map<string, ComponentType>([["/", Dashboard]]);

/** Loads a page's script ahead of its first showing. */
export async function loadPage(route: string): Promise<void> {
  loaded.set(route, (await LOADERS[route]!()).default);
}

/** Loads the others one after the other once the window is there, so that a click shows its page at once. */
export async function loadAllPages(): Promise<void> {
  // One that fails says so when it is opened.
  for (const route of Object.keys(LOADERS)) await loadPage(route).catch(() => {});
}

/** The page of a path: "/threat/" takes the id of a finding behind it. An unknown path shows the dashboard. */
export function CurrentPage({ path }: { path: string }) {
  const route = path.startsWith("/threat/") ? "/threat" : path in LOADERS ? path : "/";
  const [, setReady] = useState(false);
  const [failure, setFailure] = useState<{ error: unknown } | null>(null);
  const Page = loaded.get(route);

  useEffect(() => {
    if (!loaded.has(route))
      loadPage(route).then(
        () => setReady(true),
        (error) => setFailure({ error }),
      );
  }, [route]);

  // For the error screen around the page.
  if (failure) throw failure.error;
  if (Page) return <Page />;
  return (
    <div className="page late">
      <Skeleton />
    </div>
  );
}
