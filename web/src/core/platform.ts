import { invoke } from "./call";
import type { PlatformInfo } from "./features/app";
import { createStore } from "./store";

const assumed: PlatformInfo = { os: "windows", arch: "x86_64" };

/** The system that the program was built for, asked for once before anything is drawn. */
export const platform = createStore(assumed, ({ set }) => ({
  ask: () => invoke("platform_info").then(set, () => {}),
}));

/** Whether this is the Windows edition: what only that one can do isn't offered elsewhere. */
export const onWindows = () => platform.get().os === "windows";
