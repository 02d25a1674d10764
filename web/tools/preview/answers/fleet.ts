import type { FleetCommands, FleetStatus, Invitation } from "../../../src/core/features/fleet";
import { asked, hoursAgo } from "../asked";

const stranger: FleetStatus = {
  enrolled: false,
  organization: null,
  last_report_at: null,
  last_error: null,
  shared: [
    "This computer's name and system version, and the versions of Quelvane and its threat database",
    "Which protection modules are on, whether the Quelvane app is open, and the security score",
    "Security check results (firewall, disk encryption, Remote Desktop, guest account…)",
    "When this computer was last scanned, and in numbers, also from before you join: scans, watched files, threats, files in quarantine and alerts to review",
    "Threats Quelvane finds after you join: their name, file location, when they were found, what became of them (quarantined, marked safe, restored…), and which you marked reviewed here",
    "Installed programs, whether each has an update, and which you have not opened for 90 days or more — never when you use them",
    "Quick fixes run on this computer (Performance → Quick Fixes): which one, when, and whether it worked",
    "Harmful sites that Quelvane stopped: which one, when, and why",
  ],
  programs_shared: null,
  own: false,
  watching_told: null,
};
const member: FleetStatus = {
  ...stranger,
  enrolled: true,
  organization: "Marlow & Finch",
  last_report_at: hoursAgo(0.05),
  programs_shared: true,
  // With &told=no the person has not heard that the console sees What's Watching.
  watching_told: asked.get("told") === "no" ? false : null,
};
const members: Record<string, FleetStatus> = {
  company: member,
  own: { ...member, organization: "Rosa's computers", own: true, programs_shared: false },
  first: { ...member, last_report_at: null },
  failing: {
    ...member,
    last_report_at: hoursAgo(26),
    last_error: "Last report failed: Could not reach Quelvane. Check your internet connection and try again.",
  },
  unreadable: {
    ...stranger,
    organization: "Marlow & Finch",
    last_error:
      "This computer is in Marlow & Finch, but its enrollment does not open on this computer, so it is not reporting there. Join again below, or ask whoever manages it.",
  },
};

/** This computer is in a company with &member=company, in a workspace of one's own with &member=own, has not reported with
 * &member=first and can't with &member=failing; with &member=unreadable its membership doesn't open. */
let status = members[asked.get("member") ?? ""] ?? stranger;
const become = (next: FleetStatus) => (status = next);

/** &invited=company, own or declined */
const invited = asked.get("invited");
const own = invited === "own";
const invitation: Invitation = {
  organization: own ? "Rosa's computers" : "Marlow & Finch",
  own,
  prompt: true,
  declined: invited === "declined",
};

export const answers: FleetCommands = {
  fleet_status: () => status,
  fleet_report_now: () => void become({ ...status, last_report_at: hoursAgo(0) }),
  fleet_enroll: () => become(members.first!),
  fleet_invitation: () => (invited && !status.enrolled ? invitation : null),
  fleet_join_invitation: () => become(own ? members.own! : members.first!),
  fleet_decline_invitation() {},
  fleet_share_programs: ({ share }) => become({ ...status, programs_shared: share }),
  fleet_watching_told: () => become({ ...status, watching_told: true }),
  fleet_leave: () => become(stranger),
};
