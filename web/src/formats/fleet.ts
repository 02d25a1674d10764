import type { FleetStatus } from "../core/features/fleet";
import { showName } from "./paths";

/** "Managed by Marlow & Finch", or "In Rosa's computers" for a workspace of one's own. */
export function membershipOf({ own, organization }: FleetStatus): string {
  if (own) return `In ${organization ? showName(organization) : "your workspace"}`;
  return `Managed by ${organization ? showName(organization) : "your organisation"}`;
}
