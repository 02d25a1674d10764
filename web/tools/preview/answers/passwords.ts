import type { PasswordCommands } from "../../../src/core/features/passwords";

export const answers: PasswordCommands = {
  check_password_breach(args) {
    const breached = args?.passwordValue === "letmein";
    return { breached, count: breached ? 52_256 : 0 };
  },
};
