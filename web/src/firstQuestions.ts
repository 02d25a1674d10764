import { invoke } from "./core/call";
import { cloudService } from "./core/cloudService";
import { platform } from "./core/platform";
import { settings } from "./stores/settings";

/** Whether the services run. Null when even that can't be told. */
export const askStatus = () => invoke("startup_status").catch(() => null);

/** Asks for what the window can't be drawn without. */
export const askFirst = () => ({
  status: askStatus(),
  settings: settings.fetch(),
  system: Promise.all([platform.ask(), cloudService.ask()]),
});

/** Asked before most scripts have run: once they have, the window appears, which keeps every answer waiting. */
export const firstAnswers = askFirst();
