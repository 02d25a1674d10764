/** How one thing of this computer is set up. */
export interface SetupCheck {
  id: string;
  category: string;
  name: string;
  /** What was found. */
  description: string;
  status: "Pass" | "Warning" | "Fail" | "Unknown";
  severity: string;
  recommendation: string | null;
}

export interface SetupResult {
  checks: SetupCheck[];
  total_checks: number;
  passed: number;
  warnings: number;
  critical: number;
  not_checked: number;
}

export interface SetupCheckCommands {
  check_vulnerabilities(): SetupResult;
  /** Tells what was done. */
  fix_vulnerability(args: { checkId: string }): string;
}

declare module "../call" {
  interface Commands extends SetupCheckCommands {}
}
