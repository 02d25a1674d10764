import { expect, test } from "vitest";
import { protection, type ProtectionState } from "../src/stores/protection";
import { nextStep } from "../src/stores/protectionStatus";

const module = (status: string) => ({ id: "m", name: "M", enabled: true, status });
const findings = (some: object) => ({ alerts_to_review: 0, to_check: 0, ...some });

test.each([
  [{ overallStatus: "threats", unresolvedThreats: 1 }, "1 file waits for your decision", "/"],
  [
    { overallStatus: "threats", unresolvedThreats: 3, findings: findings({ alerts_to_review: 1 }) },
    "3 files wait for your decision",
    "/",
  ],
  [
    { overallStatus: "threats", findings: findings({ alerts_to_review: 1 }) },
    "1 alert to review",
    "/quarantine",
  ],
  [
    { overallStatus: "threats", findings: findings({ alerts_to_review: 2 }) },
    "2 alerts to review",
    "/quarantine",
  ],
  [{ overallStatus: "attention", findings: findings({ to_check: 5 }) }, "Full Scan advised", "/"],
  [
    { overallStatus: "partial", modules: [module("active"), module("inactive")] },
    "1 protection module off",
    "/protection",
  ],
  [
    { overallStatus: "disabled", modules: [module("error"), module("inactive")] },
    "2 protection modules need attention",
    "/protection",
  ],
  [{ overallStatus: "protected", unresolvedThreats: 1, modules: [module("inactive")] }, null, null],
  [{ overallStatus: "attention", findings: findings({}) }, null, null],
])("%j: %s", (state, text, page) => {
  const step = nextStep({ ...protection.get(), ...state } as ProtectionState);
  expect(step).toEqual(text && { text, page });
});
