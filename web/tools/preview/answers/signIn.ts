import type { SignInCommands, UserProfile } from "../../../src/core/features/signIn";
import { asked } from "../asked";

const picture =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><path fill="#b97d08" d="M0 0h2v2H0Z"/></svg>';
const person: UserProfile = {
  user_id: "7",
  name: asked.get("user") || "Rosa Lindqvist",
  email: "rosa@example.org",
  avatar: asked.has("picture") ? `data:image/svg+xml,${encodeURIComponent(picture)}` : "",
  provider: "google",
  ends_with_program: asked.has("temporary"),
};

/** With &user=NAME somebody is signed in, with &picture in the title bar; with &two-factor the account asks for one. With
 * &temporary the sign-in ends with the program. */
export const answers: SignInCommands = {
  auth_check: () => asked.has("user"),
  get_user_profile: () => person,
  sign_in: () => person,
  sign_in_cancel() {},
  auth_logout() {},
  open_account_page() {},
  account_two_factor_status: () => asked.has("two-factor"),
};
