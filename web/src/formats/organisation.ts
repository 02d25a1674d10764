import type { FleetStatus } from "../core/features/fleet";
import { showName } from "./paths";

/** Who the computer reports to, at the beginning of a sentence. */
export function showOrganisation({ organization, own }: FleetStatus): string {
  if (organization) return showName(organization);
  return own ? "Your workspace" : "Your organisation";
}
