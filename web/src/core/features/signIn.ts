/** The signed-in person. */
export interface UserProfile {
  user_id: string;
  name: string;
  email: string;
  /** A picture as a "data:" address, or empty. */
  avatar: string;
  provider: string;
  /** The keychain could not keep the sign-in. */
  ends_with_program: boolean;
}

export interface SignInCommands {
  /** Whether somebody is signed in. */
  auth_check(): boolean;
  get_user_profile(): UserProfile | null;
  /** Waits until people have signed in through their browser. */
  sign_in(): UserProfile;
  sign_in_cancel(): void;
  auth_logout(): void;
  open_account_page(): void;
  /** Whether the account asks for a second factor; null when nobody knows. */
  account_two_factor_status(): boolean | null;
}

declare module "../call" {
  interface Commands extends SignInCommands {}
}
