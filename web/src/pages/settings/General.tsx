import type { KeyboardEvent } from "react";
import { ErrorText } from "../../parts/ErrorText";
import { SwitchSetting } from "../../parts/SwitchSetting";
import { app, THEMES, type Theme } from "../../stores/app";
import { settings } from "../../stores/settings";
import { useStore } from "../../stores/store";
import { SettingError } from "./SettingError";

const THEME_NAMES: Record<Theme, string> = { light: "Light", dark: "Dark", system: "System" };

export function General() {
  const theme = useStore(app, (state) => state.theme);
  const { gamingMode, autostart, autostartError } = useStore(settings, (state) => state);

  return (
    <section className="section">
      <h2>General</h2>
      <div>
        <div className="setting">
          <span>
            <strong id="theme">Theme</strong>
            <SettingError of="theme" />
          </span>
          <span className="choice" role="radiogroup" aria-labelledby="theme" onKeyUp={showFocus}>
            {THEMES.map((each) => (
              <label key={each}>
                <input type="radio" name="theme" checked={each === theme} onChange={() => choose(each)} />
                {THEME_NAMES[each]}
              </label>
            ))}
          </span>
        </div>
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

/** When an arrow key goes from one choice to the next, the web view takes it for a click and shows no focus. */
function showFocus({ key, target }: KeyboardEvent) {
  if (!key.startsWith("Arrow")) return;
  (target as HTMLElement).blur();
  (target as HTMLElement).focus();
}

async function choose(theme: Theme) {
  const before = app.get().theme;
  app.setTheme(theme);
  const stored = await settings.change("theme", theme);
  if (!stored && app.get().theme === theme) app.setTheme(before);
}
