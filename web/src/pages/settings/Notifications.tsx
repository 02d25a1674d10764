import { Skeleton } from "../../parts/Skeleton";
import { SwitchSetting } from "../../parts/SwitchSetting";
import { settings } from "../../stores/settings";
import { useStore } from "../../stores/store";
import { SettingError } from "./SettingError";

const SWITCHES = {
  notify_threats: "Threat Alerts",
  notify_scans: "Scan Notifications",
  notify_updates: "Update Notifications",
};

export function Notifications() {
  const state = useStore(settings, (all) => all);

  if (!state.loaded) {
    return (
      <section className="section control">
        <h2>Notifications</h2>
        {state.isLoading ? <Skeleton /> : <p className="error">{state.error}</p>}
        {!state.isLoading && (
          <button className="button small" onClick={settings.fetch}>
            Try again
          </button>
        )}
      </section>
    );
  }

  return (
    <section className="section">
      <h2>Notifications</h2>
      <div>
        {Object.entries(SWITCHES).map(([key, name]) => (
          <SwitchSetting
            key={key}
            name={name}
            // Each is on until it is turned off.
            on={state.settings[key] !== "false"}
            change={(on) => settings.change(key, String(on))}
          >
            <SettingError of={key} />
          </SwitchSetting>
        ))}
      </div>
    </section>
  );
}
