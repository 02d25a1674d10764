// What a computer writes to the company's console, member by member; see form.mjs.

export const enrollmentForm = {
  enrollment_key: "text",
  machine_id: "text",
  hostname: "text",
  os_name: "text|null",
  os_version: "text|null",
  arch: "text",
  app_version: "text",
  install_source: "text",
};

const program = {
  name: "text",
  version: "text|null",
  publisher: "text|null",
  installed_on: "text|null",
  unused: "truth",
  "latest?": "text",
  "status?": "text",
  "reason?": "text",
};

const watcher = {
  id: "text",
  area: "text",
  verdict: "text",
  title: "text",
  detail: "text",
  can: "text",
  why: "text",
  known: "truth",
};

const quickFix = {
  id: "text",
  fix: "text",
  name: "text",
  at: "text",
  status: "text",
  done: "truth",
  message: "text",
  windows_user: "text|null",
};

export const reportForm = {
  hostname: "text",
  os: { name: "text|null", version: "text|null", arch: "text", smart_app_control: "text|null" },
  app: { version: "text", install_source: "text", definitions: "text" },
  protection: {
    status: "text",
    score: "whole",
    realtime: "truth",
    modules: [{ id: "text", name: "text", status: "text" }],
    alerts_to_review: "whole",
    to_check: "whole",
    app_open: "truth",
  },
  checks: [
    {
      id: "text",
      name: "text",
      category: "text",
      status: "text",
      severity: "text|null",
      description: "text|null",
      recommendation: "text|null",
    },
  ],
  checks_score: "whole|null",
  updates: { pending: "whole|null", last_check: "text|null" },
  stats: { threats_blocked: "whole", malware_detected: "whole", scans_completed: "whole", files_monitored: "whole" },
  last_scan_at: "text|null",
  quarantine_count: "whole",
  threats: [
    {
      ref: "text",
      name: "text",
      path: "text",
      severity: "text|null",
      action: "text",
      kind: "text",
      detected_at: "text|null",
    },
  ],
  "file_states?": [{ ref: "text", state: "text" }],
  programs_shared: "truth",
  "programs?": [program],
  "action_results?": [{ id: "text", ok: "truth", detail: "text" }],
  "quick_fixes?": [quickFix],
  "web_blocks?": [
    {
      ref: "text",
      host: "text",
      category: "text|null",
      brand: "text|null",
      reason: "text",
      action: "text",
      at: "text",
    },
  ],
  "web_protection?": { mode: "text", pointed: "truth", company: "truth", "problem?": "text" },
  "reviewed_alerts?": ["text"],
  watching_shared: "truth",
  "watching?": {
    version: "whole",
    checked_at: "text",
    supported: "truth",
    not_read: ["text"],
    watchers: [watcher],
    leftovers: [{ id: "text", kind: "text", title: "text", detail: "text", effect: "text", scope: "text" }],
  },
  "network_cutoff?": {
    available: "truth",
    on: "truth",
    "since?": "text",
    "action?": "text",
    "problem?": "text",
    "released?": { action: "text", how: "text", at: "text" },
  },
};
