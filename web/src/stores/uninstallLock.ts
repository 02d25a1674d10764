import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** Whether a password is asked for before the program is removed. */
export const uninstallLock = createAnswer(() => invoke("uninstall_lock_status"));
