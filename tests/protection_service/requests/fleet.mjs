// The membership in a company, which the service holds while it carries the work.

export function addFleet(service) {
  service.membership = {
    enrolled: false,
    organization: null,
    last_report_at: null,
    last_error: null,
    shared: [],
    programs_shared: null,
    own: false,
    watching_told: null,
  };
  service.answer("fleet_status", () => ({ data: service.membership }));
  service.answer("import_fleet", ({ fleet }) => {
    Object.assign(service.membership, { enrolled: true, organization: fleet.organization });
    return { data: "held" };
  });
}
