import { createRoot } from "react-dom/client";
import { askStatus, type askFirst } from "./firstQuestions";
import { ErrorScreen } from "./frame/ErrorScreen";
import { Layout } from "./frame/Layout";
import { loadAllPages } from "./frame/pages";
import { app, THEMES } from "./stores/app";
import { settings } from "./stores/settings";

const ASK_EVERY_MS = 100;
const LONGEST_PREPARATION_MS = 3000;
const LATEST_FADE_MS = 1000;
const FADE_MS = 400;

declare global {
  interface Window {
    /** Of public/splash.js. */
    __splash: { fail(why: string): void };
  }
}

/** Waits for the services, then draws the window in place of the splash. */
export async function start(first: ReturnType<typeof askFirst>) {
  const failed = await servicesStarted(first.status);
  if (failed !== null) {
    window.__splash.fail(failed);
    return;
  }
  const theme = first.settings.then(fetchMissedSettings).then(applyTheme);
  await Promise.race([theme, sleep(LONGEST_PREPARATION_MS)]);
  await first.system;
  createRoot(document.getElementById("root")!).render(
    <ErrorScreen wholeWindow>
      <Layout />
    </ErrorScreen>,
  );
  await Promise.race([nextFrame().then(nextFrame), sleep(LATEST_FADE_MS)]);
  const splash = document.getElementById("splash")!;
  if (getComputedStyle(splash).visibility === "visible") {
    splash.classList.add("hide");
    await sleep(FADE_MS);
  }
  splash.remove();
  void loadAllPages();
}

/** Gives null when the services run, or why they could not start. */
async function servicesStarted(asked: ReturnType<typeof askStatus>): Promise<string | null> {
  for (;;) {
    const status = await asked;
    if (typeof status?.failed === "string") return status.failed;
    if (status?.ready) return null;
    await sleep(ASK_EVERY_MS);
    asked = askStatus();
  }
}

/** Asked too early, they can't be read yet. */
async function fetchMissedSettings() {
  if (!settings.get().loaded) await settings.fetch();
}

function applyTheme() {
  const theme = THEMES.find((each) => each === settings.get().settings.theme);
  if (theme && theme !== app.get().theme) app.setTheme(theme);
}

function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

function nextFrame(): Promise<unknown> {
  return new Promise(requestAnimationFrame);
}
