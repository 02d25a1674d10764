// How the service stands, and what it is told of this computer. While the program has the status, the service carries the
// protection work.

export function addStatus(service) {
  service.status = {
    modules: ["realtime", "usb-guard"].map((id) => ({ id, enabled: true, running: true })),
    findings: {
      total: 0,
      quarantined: 0,
      needs_action: 0,
      marked_safe: 0,
      restored: 0,
      gone: 0,
      cleared: 0,
      blocked_by_windows: 0,
      alerts_to_review: 0,
      to_check: 0,
    },
    folders: [],
  };
  service.answer("status", () => ({ status: service.status }));
  service.answer("module", ({ id, enabled }) => {
    const module = service.status.modules.find((module) => module.id === id);
    if (!module) return { refused: `The service has no module "${id}".` };
    module.enabled = module.running = enabled;
    return { done: true };
  });

  /** The program's own modules, its choice about updates and gaming mode, as it last told them. */
  service.told = {};
  service.answer("app_modules", ({ modules }) => {
    service.told.modules = modules;
    return { done: true };
  });
  service.answer("app_updates", ({ by_itself, install_id }) => {
    service.told.updates = { by_itself, install_id };
    return { done: true };
  });
  service.answer("gaming_mode", ({ enabled }) => {
    service.told.gaming_mode = enabled;
    return { done: true };
  });
}
