// The password that is asked for before the program is removed. The service knows only proofs of it.

export function addUninstallLock(service) {
  /** {salt, hash, account, managed}, or nothing while it is off. */
  service.lock = undefined;
  /** The account behind a sign-in token; a test that has a cloud asks that. */
  service.accountOf = () => service.lock?.account;

  const done = { done: true };
  const set = (lock) => {
    service.lock = lock;
    return done;
  };
  const refusal = (proof) => {
    if (service.lock?.managed) return { refused: "Your company set this password. Only its owner can change it." };
    if (service.lock && proof !== service.lock.hash) return { refused: "That is not the current password." };
  };

  service.answer("uninstall_lock_status", () => {
    const { lock } = service;
    return { data: { on: Boolean(lock), salt: lock?.salt ?? null, managed: lock?.managed ?? false } };
  });
  service.answer("uninstall_lock_set", ({ lock, proof }) => refusal(proof) ?? set(lock));
  service.answer("uninstall_lock_remove", ({ proof }) => refusal(proof) ?? set(undefined));
  service.answer("uninstall_lock_reset", ({ token }) => {
    if (service.lock?.managed) return refusal();
    if (service.accountOf(token) === service.lock?.account) return set(undefined);
    return { refused: "Sign in to the account that was signed in when the password was set." };
  });
}
