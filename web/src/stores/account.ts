import { errorText, invoke } from "../core/call";
import type { UserProfile } from "../core/features/signIn";
import { createStore } from "../core/store";
import { Changes } from "./changes";

export interface AccountState {
  isAuthenticated: boolean;
  user: UserProfile | null;
  /** Whether a sign-in waits for the browser. */
  loading: boolean;
  /** Whether it is known who is signed in. */
  checked: boolean;
  error: string | null;
  /** Whether people have read that the sign-in ends with the program. */
  endIsKnown: boolean;
}

const initial: AccountState = {
  isAuthenticated: false,
  user: null,
  loading: false,
  checked: false,
  error: null,
  endIsKnown: false,
};

const CANCELLED = "Sign-in cancelled.";

/** The signed-in person. */
export const account = createStore(initial, ({ get, set }) => {
  function show(user: UserProfile | null) {
    set({ user, isAuthenticated: user !== null });
  }

  const changes = new Changes();
  const whoIsSignedIn = () =>
    changes.ask(async () => ((await invoke("auth_check")) ? invoke("get_user_profile") : null));

  /** For the start, and for later while nobody seems to be signed in: the keychain that was locked may be open by now. */
  async function check() {
    if (get().isAuthenticated) return;
    try {
      const user = await whoIsSignedIn();
      // Somebody may have been quicker.
      if (!get().loading && !get().isAuthenticated) show(user);
    } catch {
      // Nobody is shown as signed in.
    }
    set({ checked: true });
  }

  /** For when another command may have signed somebody in. */
  async function lookAgain() {
    await whoIsSignedIn().then(show, () => {});
  }

  async function signIn() {
    set({ loading: true, error: null, endIsKnown: false });
    try {
      show(await invoke("sign_in"));
    } catch (error) {
      console.error("Sign in failed:", error);
      if (errorText(error) !== CANCELLED) set({ error: errorText(error) });
    }
    set({ loading: false });
  }

  async function cancelSignIn() {
    await invoke("sign_in_cancel").catch(() => {});
  }

  async function signOut() {
    const { user } = get();
    show(null);
    set({ error: null });
    try {
      await changes.make(() => invoke("auth_logout"));
    } catch (error) {
      show(user);
      set({ error: errorText(error) });
    }
  }

  /** Opens the account's page in the browser. */
  async function manage() {
    set({ error: null });
    await invoke("open_account_page").catch((error) => set({ error: errorText(error) }));
  }

  return { check, lookAgain, signIn, cancelSignIn, signOut, manage };
});
