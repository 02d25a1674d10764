import type { FleetStatus } from "../core/features/fleet";
import { showName } from "./paths";

/** The company, or the person's own workspace, within a sentence; also before the core has said which. */
export function showCompany(fleet: FleetStatus | null): string {
  if (!fleet) return "Your company";
  if (fleet.organization) return showName(fleet.organization);
  return fleet.own ? "Your workspace" : "Your organisation";
}
