import { useStore } from "../../core/store";
import { ChoiceSetting } from "../../parts/ChoiceSetting";
import { ErrorText } from "../../parts/ErrorText";
import { SwitchSetting } from "../../parts/SwitchSetting";
import { app, type Theme } from "../../stores/app";
import { settings } from "../../stores/settings";
import { SettingError } from "./SettingError";

const THEMES: Record<Theme, string> = { light: "Light", dark: "Dark", system: "System" };

export function General() {
  const theme = useStore(app, (state) => state.theme);
  const { gamingMode, autostart, autostartError } = useStore(settings, (state) => state);

  return (
    <section className="section">
      <h2>General</h2>
      <div>
        <ChoiceSetting name="Theme" choices={THEMES} value={theme} change={choose}>
          <SettingError of="theme" />
        </ChoiceSetting>
        <SwitchSetting name="Start on Boot" on={autostart} change={settings.setAutostart}>
          <ErrorText>{autostartError}</ErrorText>
        </SwitchSetting>
        <SwitchSetting name="Gaming mode" on={gamingMode} change={settings.setGamingMode}>
          <small>Scheduled scans, scan notifications and updates wait until you turn it off.</small>
          <SettingError of="gaming_mode" />
        </SwitchSetting>
      </div>
    </section>
  );
}

async function choose(theme: Theme) {
  const before = app.get().theme;
  app.setTheme(theme);
  const stored = await settings.change("theme", theme);
  if (!stored && app.get().theme === theme) app.setTheme(before);
}
