import type { SetupCheck, SetupCheckCommands, SetupResult } from "../../../src/core/features/setupChecks";
import { asked } from "../asked";

const SETTINGS = "in System Settings →";
type Row = [
  id: string,
  category: string,
  name: string,
  status: SetupCheck["status"],
  found: string,
  todo?: string,
];
const rows: Row[] = [
  ["os_version", "System", "OS Version", "Pass", "macOS 15.3.1 gets security updates."],
  [
    "firewall",
    "Network",
    "Firewall Status",
    "Fail",
    "The macOS firewall is off.",
    `Turn on the firewall ${SETTINGS} Network → Firewall.`,
  ],
  ["disk_encryption", "Data Protection", "Disk Encryption", "Pass", "FileVault encrypts this Mac's disk."],
  [
    "antivirus",
    "Protection",
    "Antivirus Protection",
    "Pass",
    "XProtect, built into macOS, is present, beside Quelvane.",
  ],
  [
    "auto_updates",
    "Updates",
    "Automatic Updates",
    "Pass",
    "This Mac checks for updates and installs security responses by itself.",
  ],
  ["sip", "System", "System Integrity Protection", "Pass", "System Integrity Protection is on."],
  ["gatekeeper", "System", "Gatekeeper", "Pass", "Gatekeeper checks apps before they open."],
  [
    "remote_desktop",
    "Network",
    "Remote Access",
    "Warning",
    "Remote Login (SSH) is on: this Mac can be reached from other computers.",
    `If nobody needs it, turn it off ${SETTINGS} General → Sharing.`,
  ],
  ["guest_account", "Accounts", "Guest Account", "Pass", "The guest user is off."],
  ["open_shares", "Network", "Open File Shares", "Pass", "File Sharing is off."],
  ["password_policy", "Accounts", "Password Policy", "Unknown", "Not checked on macOS yet."],
  [
    "temp_files",
    "System",
    "Temporary Files",
    "Warning",
    "18,204 files (2.6 GB) in the Temp folder",
    "Temporary files take up a lot of space. Clean them with Fix, or in Performance → Junk File Cleaner.",
  ],
];
const checks = rows.map(([id, category, name, status, description, todo]): SetupCheck => {
  const well = asked.get("list") === "empty" && status !== "Unknown";
  return {
    id,
    category,
    name,
    description,
    status: well ? "Pass" : status,
    severity: "medium",
    recommendation: well ? null : (todo ?? null),
  };
});

function result(): SetupResult {
  const count = (status: SetupCheck["status"]) => checks.filter((check) => check.status === status).length;
  return {
    checks,
    total_checks: checks.length,
    passed: count("Pass"),
    warnings: count("Warning"),
    critical: count("Fail"),
    not_checked: count("Unknown"),
  };
}

export const answers: SetupCheckCommands = {
  check_vulnerabilities: result,
  fix_vulnerability({ checkId }) {
    if (checkId !== "temp_files")
      throw `No automatic fix available for '${checkId}'. Please follow the recommendation.`;
    const fixed = {
      description: "312 files (48.1 MB) in the Temp folder",
      status: "Pass",
      recommendation: null,
    };
    Object.assign(
      checks.find(({ id }) => id === checkId)!,
      fixed,
    );
    return "Removed 842 temporary items.";
  },
};
