export interface SettingsCommands {
  get_settings(): Record<string, string>;
  set_setting(args: { key: string; value: string }): void;
  get_gaming_mode(): boolean;
  set_gaming_mode(args: { enabled: boolean }): void;
  get_autostart_enabled(): boolean;
  set_autostart_enabled(args: { enabled: boolean }): void;
}

declare module "../call" {
  interface Commands extends SettingsCommands {}
}
