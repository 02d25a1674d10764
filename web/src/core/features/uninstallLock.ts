/** The password that is asked for before the program is removed. */
export interface UninstallLockState {
  /** Whether the background service is there to keep it. */
  available: boolean;
  on: boolean;
  /** Whether the company set it. */
  managed: boolean;
}

export interface UninstallLockCommands {
  uninstall_lock_status(): UninstallLockState;
  /** `current` is for a password that is on already. */
  uninstall_lock_set(args: { current: string | null; new: string }): void;
  uninstall_lock_remove(args: { current: string }): void;
  /** Waits until people have signed in again through their browser. */
  uninstall_lock_forgot(): void;
}

declare module "../call" {
  interface Commands extends UninstallLockCommands {}
}
