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
  /** What the console changed here, as the program tells people. */
  service.consoleChanges = [];
  service.answer("console_changes", () => ({ data: service.consoleChanges }));
  service.answer("import_fleet", ({ fleet }) => {
    become({ ...stranger, enrolled: true, organization: fleet.organization });
    return { data: "held" };
  });
  service.answer("fleet_report_now", () => {
    service.membership = { ...service.membership, last_report_at: new Date().toISOString() };
  });
  service.answer("fleet_enroll", ({ key }) => {
    return become({ ...stranger, enrolled: true, organization: `Company of ${key}`, programs_shared: true });
  });
  service.answer("fleet_leave", () => become(stranger));

  // What the person lets the console see, and then the application hands over.
  service.shared = {};
  service.answer("fleet_share_programs", ({ share }) => become({ ...service.membership, programs_shared: share }));
  service.answer("fleet_programs", ({ programs }) => {
    service.shared.programs = programs;
  });
  service.answer("fleet_watching_told", () => become({ ...service.membership, watching_told: true }));
  service.answer("fleet_watching", ({ reading }) => {
    service.shared.watching = reading;
  });
}
