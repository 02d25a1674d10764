import type { FleetStatus } from "../core/features/fleet";
import { showName } from "./paths";

/** The company, or the person's own workspace, within a sentence. Null when the core has not said it. */
export function showCompany(fleet: FleetStatus | null): string {
  if (!fleet) return "Your company";
  if (fleet.organization) return showName(fleet.organization);
  return fleet.own ? "Your workspace" : "Your organisation";
}
