import { useEffect } from "react";
import { useStore } from "../../core/store";
import { ThreatDatabase } from "../../parts/ThreatDatabase";
import { useNamedSection } from "../../parts/useNamedSection";
import { exclusions } from "../../stores/exclusions";
import { scanSchedule } from "../../stores/scanSchedule";
import { settings } from "../../stores/settings";
import { AppUpdates } from "./AppUpdates";
import { Exclusions } from "./Exclusions";
import { General } from "./General";
import { Notifications } from "./Notifications";
import { Organisation } from "./Organisation";
import { Schedule } from "./Schedule";
import { UninstallPassword } from "./UninstallPassword";
import { Usage } from "./Usage";

export default function SettingsPage() {
  const hasSchedule = useStore(scanSchedule, ({ value }) => value !== null);
  const hasExclusions = useStore(exclusions, ({ value }) => value !== null);
  useNamedSection(hasSchedule && hasExclusions);
  useEffect(() => {
    void settings.fetch();
    void settings.fetchGamingMode();
    void settings.fetchAutostart();
  }, []);

  return (
    <div className="page">
      <header className="title">
        <h1>Settings</h1>
      </header>
      <General />
      <Notifications />
      <Schedule />
      <AppUpdates />
      <Exclusions />
      <ThreatDatabase />
      <Organisation />
      <Usage />
      <UninstallPassword />
    </div>
  );
}
