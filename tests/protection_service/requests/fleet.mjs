// The membership in a company, which the service holds while it carries the work.

export function addFleet(service) {
  const stranger = {
    enrolled: false,
    organization: null,
    last_report_at: null,
    last_error: null,
    shared: [],
    programs_shared: null,
    own: false,
    watching_told: null,
  };
  service.membership = stranger;
  const become = (membership) => ({ data: (service.membership = membership) });

  service.answer("fleet_status", () => ({ data: service.membership }));
  service.answer("fleet_report_now", () => {
    service.membership = { ...service.membership, last_report_at: new Date().toISOString() };
  });
  service.answer("fleet_enroll", ({ key }) => {
    return become({ ...stranger, enrolled: true, organization: `Company of ${key}`, programs_shared: true });
  });
  service.answer("fleet_leave", () => become(stranger));
}
