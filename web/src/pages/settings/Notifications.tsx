import { useStore } from "../../core/store";
import { Answered } from "../../parts/Answered";
import { SwitchSetting } from "../../parts/SwitchSetting";
import { settings } from "../../stores/settings";
import { SettingError } from "./SettingError";

const SWITCHES = {
  notify_threats: "Threat Alerts",
  notify_scans: "Scan Notifications",
  notify_updates: "Update Notifications",
};

export function Notifications() {
  const { settings: stored, loaded, error } = useStore(settings, (all) => all);
  return (
    <section className="section">
      <h2>Notifications</h2>
      <Answered answer={{ value: loaded ? stored : null, error }} fetch={settings.fetch}>
        {(values) => (
          <div>
            {Object.entries(SWITCHES).map(([key, name]) => (
              <SwitchSetting
                key={key}
                name={name}
                // Each is on until it is turned off.
                on={values[key] !== "false"}
                change={(on) => settings.change(key, String(on))}
              >
                <SettingError of={key} />
              </SwitchSetting>
            ))}
          </div>
        )}
      </Answered>
    </section>
  );
}
