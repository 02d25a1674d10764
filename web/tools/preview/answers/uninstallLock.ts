import type { UninstallLockCommands } from "../../../src/core/features/uninstallLock";
import { asked } from "../asked";

/** &lock=on, off or managed; without it there is no service. */
const lock = asked.get("lock");
const state = {
  available: lock !== null,
  on: lock === "on" || lock === "managed",
  managed: lock === "managed",
};

export const answers: UninstallLockCommands = {
  uninstall_lock_status: () => state,
  uninstall_lock_set: () => void (state.on = true),
  uninstall_lock_remove: () => void (state.on = false),
  uninstall_lock_forgot: () => void (state.on = false),
};
