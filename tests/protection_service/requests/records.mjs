// The person's records, which move to the service once: threats, scans, schedule, figures and exclusions.
import { randomUUID } from "node:crypto";

export function addRecords(service) {
  service.records = {
    /** Whether the program said that it handed over everything. */
    moved: false,
    threats: new Map(),
    scans: new Map(),
    schedule: undefined,
    stats: { threats_blocked: 0, malware_detected: 0, scans_completed: 0, files_monitored: 0 },
    exclusions: new Map(),
    reviewed: new Set(),
  };
  const { records } = service;
  const done = { done: true };

  // Repeated imports are normal: the program starts over when a move was cut off.
  service.answer("import_status", () => ({ data: records.moved }));
  service.answer("import_threats", ({ rows }) => {
    for (const row of rows) records.threats.set(row.id, row);
    return done;
  });
  service.answer("import_scans", ({ rows }) => {
    for (const row of rows) records.scans.set(`${row.started_at} ${row.scan_type}`, row);
    return done;
  });
  service.answer("import_schedule", ({ config }) => {
    records.schedule = config;
    return done;
  });
  service.answer("import_stats", ({ stats }) => {
    records.stats = stats;
    return done;
  });
  service.answer("import_done", () => {
    records.moved = true;
    return done;
  });
  service.answer("import_exclusions", ({ exclusions }) => {
    for (const exclusion of exclusions) records.exclusions.set(exclusion.id, exclusion);
    return { data: exclusions.length };
  });

  const threats = (limit) => {
    const newestFirst = (a, b) => b.detected_at.localeCompare(a.detected_at);
    return [...records.threats.values()].sort(newestFirst).slice(0, limit);
  };
  const state = ({ action }) => (action === "quarantined" || action === "restored" ? action : "needs_action");
  service.answer("detections", ({ limit }) => ({ data: threats(limit) }));
  service.answer("findings", ({ limit }) => ({ data: threats(limit).map((row) => ({ ...row, state: state(row) })) }));
  service.answer("threat_log", ({ limit }) => ({
    data: threats(limit).map(({ action, source, ...row }) => ({ ...row, verdict: "malicious" })),
  }));
  service.answer("record_alert", ({ row }) => {
    records.threats.set(row.id, row);
    return done;
  });
  service.answer("reviews", () => ({ data: { reviewed: [...records.reviewed], waiting_in_console: [] } }));
  service.answer("mark_reviewed", ({ id }) => {
    records.reviewed.add(id);
    return done;
  });
  service.answer("module_alerts", () => ({ data: {} }));
  service.answer("app_stats", () => ({ data: records.stats }));

  service.answer("exclusions", () => ({ data: [...records.exclusions.values()] }));
  service.answer("exclude_folder", ({ folder }) => {
    const exclusion = {
      id: randomUUID(),
      kind: "folder",
      path: folder,
      sha256: null,
      added_at: new Date().toISOString(),
    };
    records.exclusions.set(exclusion.id, exclusion);
    return { data: exclusion };
  });
  service.answer("remove_exclusion", ({ id }) => {
    records.exclusions.delete(id);
    return done;
  });
}
