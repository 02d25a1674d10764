import { useEffect, useRef, useState } from "react";
import { onWindows } from "../../core/platform";
import { useStore } from "../../core/store";
import { Folded } from "../../parts/Folded";
import { steadyScroll } from "../../parts/steadyScroll";
import { useNamedSection } from "../../parts/useNamedSection";
import { checkInWaves, checks } from "../../stores/performance";
import { Backups } from "./Backups";
import { Browsers } from "./Browsers";
import { Disks } from "./Disks";
import { Drivers } from "./Drivers";
import { DuplicateFiles } from "./DuplicateFiles";
import { InstalledPrograms } from "./InstalledPrograms";
import { Junk } from "./Junk";
import { LargeFiles } from "./LargeFiles";
import { QuickFixes } from "./QuickFixes";
import { RegistryOrphans } from "./RegistryOrphans";
import { Slowness } from "./Slowness";
import { StartupPrograms } from "./StartupPrograms";
import { Summary } from "./Summary";
import { WindowsUpdate } from "./WindowsUpdate";

/** What fills this computer, what slows it down, and what can be done about it. */
export default function PerformancePage() {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => steadyScroll(page.current!), []);
  useEffect(checkInWaves, []);
  useNamedSection();
  const [analyzed, setAnalyzed] = useState<string | null>(null);
  const firstDrive = useStore(checks.drives, ({ value }) => value?.[0]?.drive ?? null);

  return (
    <div className="page" ref={page}>
      <header className="title">
        <h1>Performance</h1>
        <p>System optimization & health diagnostics</p>
        <Incomplete />
      </header>
      <Summary />
      <Slowness />
      {onWindows() && <QuickFixes />}
      <Junk />
      <StartupPrograms />
      {onWindows() && <InstalledPrograms />}
      <Disks analyzed={setAnalyzed} />
      <LargeFiles drive={analyzed ?? firstDrive} />
      <DuplicateFiles />
      <Browsers />
      {onWindows() && <SystemLists />}
      <Backups />
      {!onWindows() && (
        <Folded summary="Quick Fixes, Installed Programs, Windows Update, Driver Status and Registry Orphans are for Windows">
          {() => (
            <>
              <QuickFixes />
              <InstalledPrograms />
              <SystemLists />
            </>
          )}
        </Folded>
      )}
    </div>
  );
}

/** What Windows itself keeps in order. */
function SystemLists() {
  return (
    <>
      <WindowsUpdate />
      <Drivers />
      <RegistryOrphans />
    </>
  );
}

/** Names the checks that failed. Its place is kept free, as it may come while people read what stands below. */
function Incomplete() {
  const failed = Object.entries(checks).filter(([, check]) =>
    // Always the same checks in the same order.
    useStore<{ error: string | null }, boolean>(check, ({ error }) => error !== null),
  );
  return (
    <p className="late-news" role="status">
      {failed.length > 0 &&
        `Some checks did not run, so their sections are incomplete: ${failed.map(([name]) => name).join(", ")}. ` +
          "Use each section's refresh button to try again."}
    </p>
  );
}
