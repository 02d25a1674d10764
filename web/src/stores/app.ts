import { invoke } from "../core/call";
import type { AppStats } from "../core/features/app";
import type { SystemHealth } from "../core/features/performance";
import { createStore } from "../core/store";

export const THEMES = ["light", "dark", "system"] as const;
export type Theme = (typeof THEMES)[number];

export interface Notification {
  title: string;
  body: string;
  /** Milliseconds since 1970. */
  at: number;
}

export interface AppState {
  theme: Theme;
  sidebarCollapsed: boolean;
  /** The first part of the page's path. */
  currentPage: string;
  /** Empty until it is known. */
  appVersion: string;
  /** Newest first. */
  notifications: Notification[];
  stats: AppStats | null;
  systemHealth: SystemHealth | null;
  /** The processor's use in the last minute, oldest first. */
  cpuHistory: { at: number; usage: number }[];
}

const MOST_NOTIFICATIONS = 100;
const CPU_HISTORY_MS = 60_000;

const initial: AppState = {
  theme: "dark",
  sidebarCollapsed: false,
  currentPage: "dashboard",
  appVersion: "",
  notifications: [],
  stats: null,
  systemHealth: null,
  cpuHistory: [],
};

/** The window's own state and the program's figures. A figure that cannot be had stays as it was. */
export const app = createStore(initial, ({ get, set }) => ({
  setTheme(theme: Theme) {
    const shown =
      theme !== "system" ? theme : matchMedia("(prefers-color-scheme: light)").matches ? "light" : "dark";
    document.documentElement.classList.remove("dark", "light");
    document.documentElement.classList.add(shown);
    set({ theme });
  },

  toggleSidebar() {
    set({ sidebarCollapsed: !get().sidebarCollapsed });
  },

  addNotification(notification: Notification) {
    set({ notifications: [notification, ...get().notifications].slice(0, MOST_NOTIFICATIONS) });
  },

  async fetchVersion() {
    await invoke("get_app_version").then(
      (appVersion) => set({ appVersion }),
      () => {},
    );
  },

  async fetchStats() {
    await invoke("get_app_stats").then(
      (stats) => set({ stats }),
      () => {},
    );
  },

  async fetchHealth() {
    await invoke("get_system_health").then(
      (systemHealth) => {
        const now = Date.now();
        const recent = get().cpuHistory.filter((sample) => sample.at >= now - CPU_HISTORY_MS);
        set({ systemHealth, cpuHistory: [...recent, { at: now, usage: systemHealth.cpu_usage }] });
      },
      () => {},
    );
  },
}));
