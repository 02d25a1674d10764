import type { SettingsCommands } from "../../../src/core/features/settings";
import { asked } from "../asked";

const settings: Record<string, string> = { theme: asked.get("theme") ?? "dark", notify_updates: "false" };
let gamingMode = false;
let autostart = true;

export const answers: SettingsCommands = {
  get_settings: () => settings,
  set_setting: ({ key, value }) => void (settings[key] = value),
  get_gaming_mode: () => gamingMode,
  set_gaming_mode: ({ enabled }) => void (gamingMode = enabled),
  get_autostart_enabled: () => autostart,
  set_autostart_enabled: ({ enabled }) => void (autostart = enabled),
};
