import { errorText, invoke } from "../core/call";
import { createStore } from "../core/store";
import { Changes } from "./changes";

export interface SettingsState {
  /** Every stored setting: its key and its text. One that was never set is absent. */
  settings: Record<string, string | undefined>;
  gamingMode: boolean;
  autostart: boolean;
  autostartError: string | null;
  isLoading: boolean;
  /** Whether the settings have been read once. */
  loaded: boolean;
  error: string | null;
  /** The key of the setting that `error` is about; null when the settings could not be read. */
  errorKey: string | null;
}

const initial: SettingsState = {
  settings: {},
  gamingMode: false,
  autostart: false,
  autostartError: null,
  isLoading: false,
  loaded: false,
  error: null,
  errorKey: null,
};

/** What people choose. Each change shows at once and is taken back when the core refuses it. */
export const settings = createStore(initial, ({ get, set }) => {
  const changes = new Changes();

  function put(key: string, value: string | undefined) {
    set({ settings: { ...get().settings, [key]: value } });
  }

  async function fetch() {
    set({ isLoading: !get().loaded });
    try {
      const answer = await changes.ask(() => invoke("get_settings"));
      set({ settings: answer, loaded: true, isLoading: false, error: null, errorKey: null });
    } catch (error) {
      set({ isLoading: false, error: errorText(error), errorKey: null });
    }
  }

  /** Stores one setting. Tells whether it was stored. */
  async function change(key: string, value: string): Promise<boolean> {
    const before = get().settings[key];
    put(key, value);
    set({ error: null, errorKey: null });
    try {
      await changes.make(() => invoke("set_setting", { key, value }));
      return true;
    } catch (error) {
      put(key, before);
      await fetch();
      set({ error: errorText(error), errorKey: key });
      return false;
    }
  }

  async function fetchGamingMode() {
    await changes
      .ask(() => invoke("get_gaming_mode"))
      .then(
        (gamingMode) => set({ gamingMode }),
        () => {},
      );
  }

  async function setGamingMode(enabled: boolean) {
    set({ gamingMode: enabled, error: null, errorKey: null });
    try {
      await changes.make(() => invoke("set_gaming_mode", { enabled }));
    } catch (error) {
      set({ gamingMode: !enabled, error: errorText(error), errorKey: "gaming_mode" });
      // It may be on all the same, when only storing it for the next start failed.
      await fetchGamingMode();
    }
  }

  async function fetchAutostart() {
    await changes
      .ask(() => invoke("get_autostart_enabled"))
      .then(
        (autostart) => set({ autostart }),
        () => {},
      );
  }

  async function setAutostart(enabled: boolean) {
    set({ autostart: enabled, autostartError: null });
    try {
      await changes.make(() => invoke("set_autostart_enabled", { enabled }));
    } catch (error) {
      set({ autostart: !enabled, autostartError: errorText(error) });
    }
  }

  return { fetch, change, fetchGamingMode, setGamingMode, fetchAutostart, setAutostart };
});
