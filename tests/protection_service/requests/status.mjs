// How the service stands. While the program has this answer, the service carries the protection work.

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
}
