import { useEffect } from "react";
import { settings } from "../../stores/settings";
import { General } from "./General";
import { Notifications } from "./Notifications";

export default function SettingsPage() {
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
    </div>
  );
}
