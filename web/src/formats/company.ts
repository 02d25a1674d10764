import type { FleetStatus } from "../core/features/fleet";
import { showName } from "./paths";

/** The company, or the person's own workspace, within a sentence. */
export function companyOf({ own, organization }: FleetStatus, your = "your"): string {
  if (organization) return showName(organization);
  return own ? `${your} workspace` : `${your} organisation`;
}

/** The same where a sentence begins; also before the core has said which. */
export function showCompany(fleet: FleetStatus | null): string {
  return fleet ? companyOf(fleet, "Your") : "Your company";
}

/** "Managed by Marlow & Finch", or "In Rosa's computers" for a workspace of one's own. */
export function membershipOf(fleet: FleetStatus): string {
  return `${fleet.own ? "In" : "Managed by"} ${companyOf(fleet)}`;
}
