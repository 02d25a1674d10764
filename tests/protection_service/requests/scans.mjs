// Scans and their schedule. The stand-in's scans look at nothing, and are completed at once.

export function addScans(service) {
  const done = { done: true };
  const idle = {
    duration: 0,
    status: "idle",
    scan_type: "",
    progress: 0,
    files_scanned: 0,
    current_file: "",
    threats_found: 0,
    threats: [],
    quarantined_ids: [],
    reviewable_ids: [],
    cloud_unchecked: 0,
    not_checked: 0,
    unchanged: 0,
    skipped_folders: 0,
  };
  service.scan = idle;
  const complete = (scan_type) => {
    service.scan = { ...idle, scan_type, status: "completed", progress: 100 };
    return done;
  };
  service.answer("scan_progress", () => ({ data: service.scan }));
  service.answer("scan_start", ({ scan_type }) => complete(scan_type));
  service.answer("scan_custom", () => complete("custom"));
  service.answer("scan_recheck", () => ({ data: 0 }));
  for (const op of ["scan_pause", "scan_resume", "scan_cancel"]) service.answer(op, () => done);
  service.answer("scan_history", ({ limit }) => {
    const newestFirst = (a, b) => b.started_at.localeCompare(a.started_at);
    return { data: [...service.records.scans.values()].sort(newestFirst).slice(0, limit) };
  });

  const standard = { enabled: true, scan_type: "quick", frequency: "weekly", time: "12:00", day_of_week: 1 };
  service.answer("schedule_get", () => {
    const { schedule } = service.records;
    return { data: { ...(schedule ?? standard), saved: Boolean(schedule), next_run: null, owed: false } };
  });
  service.answer("schedule_set", ({ config }) => {
    service.records.schedule = config;
    return done;
  });

  service.answer("rule_count", () => ({ data: 1 }));
  service.answer("reload_rules", () => ({ data: 1 }));
  service.answer("cache_size", () => ({ data: 0 }));
  service.answer("clear_cache", () => done);

  const trusted = new Set();
  service.answer("usb_trusted_drives", () => ({ data: [...trusted] }));
  service.answer("usb_trust", ({ label }) => (trusted.add(label), done));
  service.answer("usb_distrust", ({ label }) => (trusted.delete(label), done));
}
