export interface PasswordCommands {
  /** How often a password stands in known breaches. The password itself stays on this computer. */
  check_password_breach(args: { passwordValue: string }): {
    breached: boolean;
    count: number;
  };
}

declare module "../call" {
  interface Commands extends PasswordCommands {}
}
