import type { FleetCommands } from "../../../src/core/features/fleet";

export const answers: FleetCommands = {
  fleet_status: () => ({
    enrolled: false,
    organization: null,
    last_report_at: null,
    last_error: null,
    shared: ["This computer's name, system version and Smart App Control setting, and Quelvane version"],
    programs_shared: null,
    own: false,
    watching_told: null,
  }),
};
