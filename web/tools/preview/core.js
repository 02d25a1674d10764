// Stands in for the core, to look at the pages without the program. The address says what it answers:
//   /settings?theme=light&os=windows&status=partial&start=failed
// and which commands fail, answer with nothing, or never answer:
//   /settings?fail=set_setting,set_gaming_mode&empty=get_settings&silent=get_protection_status
// With &user=NAME somebody is signed in, with &picture in the title bar.
// The protection can have no counts (&status=unread), alerts alone (&status=alerts), a module that does not run
// (&broken), folders that it may not look into (&blocked), and no word from the cloud service (&offline).
// What it answers about scans stands in scans.js, what else about the protection in protection.js.
(() => {
  const asked = new URLSearchParams(location.search);
  const listed = (name, command) => (asked.get(name) ?? "").split(",").includes(command);
  const status = asked.get("status") ?? "protected";

  const picture =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><path fill="#b97d08" d="M0 0h2v2H0Z"/></svg>';

  const modules = [
    { id: "realtime", name: "Real-Time Protection", enabled: true, status: "active" },
    { id: "ransomware", name: "Ransomware Alert", enabled: true, status: "active" },
    { id: "usb-guard", name: "USB Guard", enabled: true, status: "active" },
    { id: "webcam", name: "Webcam Alert", enabled: false, status: "unavailable" },
    { id: "process", name: "Process Monitor", enabled: false, status: "unavailable" },
  ];
  const off = { partial: 1, "at-risk": 2, disabled: 3 }[status] ?? 0;
  for (const module of modules.slice(3 - off, 3))
    Object.assign(module, asked.has("broken") ? { status: "error" } : { enabled: false, status: "inactive" });
  const settings = { theme: asked.get("theme") ?? "dark", notify_updates: "false" };
  const person = {
    user_id: "7",
    name: asked.get("user") || "Rosa Lindqvist",
    email: "rosa@example.org",
    avatar: asked.has("picture") ? `data:image/svg+xml,${encodeURIComponent(picture)}` : "",
    provider: "google",
  };
  let gamingMode = false;
  let autostart = true;

  const protection = () => ({
    overall_status: { unread: "protected", alerts: "threats" }[status] ?? status,
    security_score:
      { partial: 66, threats: 40, alerts: 40, "at-risk": 33, attention: 70, disabled: 0 }[status] ?? 100,
    unresolved_threats: status === "threats" ? 5 : 0,
    findings: status !== "unread" && {
      total: 12,
      quarantined: 9,
      needs_action: 0,
      marked_safe: 1,
      restored: 0,
      gone: 1,
      cleared: 1,
      blocked_by_windows: 0,
      alerts_to_review: status === "alerts" ? 2 : 0,
      to_check: status === "attention" ? 2 : 0,
    },
    real_time_protection: modules[0].enabled,
    runs_in_app: true,
    definition_version: asked.has("offline") ? "" : "4,812,377 known threats",
    last_definition_update: asked.has("offline") ? "" : hoursAgo(0.2),
    known_threats: asked.has("offline") ? null : 4812377,
    modules,
    blocked_folders: asked.has("blocked") ? ["Documents", "Music"] : [],
  });

  const answers = {
    startup_status: () => ({
      ready: !asked.has("start"),
      failed: asked.get("start") === "failed" ? "the local store could not be opened." : null,
    }),
    platform_info: () => ({ arch: "x86_64", os: asked.get("os") ?? "macos" }),
    take_pending_page: () => null,
    report_problems: ({ problems }) => console.log("Reported:", problems),
    get_settings: () => settings,
    set_setting: ({ key, value }) => void (settings[key] = value),
    get_gaming_mode: () => gamingMode,
    set_gaming_mode: ({ enabled }) => void (gamingMode = enabled),
    get_autostart_enabled: () => autostart,
    set_autostart_enabled: ({ enabled }) => void (autostart = enabled),
    get_protection_status: protection,
    toggle_protection_module({ moduleId, enabled }) {
      Object.assign(
        modules.find(({ id }) => id === moduleId),
        { enabled, status: enabled ? "active" : "inactive" },
      );
      return protection();
    },
    toggle_real_time_protection: ({ enabled }) =>
      answers.toggle_protection_module({ moduleId: "realtime", enabled }),
    get_ai_engine_status: () => ({ loaded: true }),
    get_app_version: () => "0.4.16",
    auth_check: () => asked.has("user"),
    get_user_profile: () => person,
    sign_in: () => person,
    sign_in_cancel: () => {},
    auth_logout: () => {},
    open_account_page: () => {},
    ...scanAnswers(asked),
    ...protectionAnswers(asked),
  };

  window.core = {
    async invoke(command, args) {
      if (listed("silent", command)) return new Promise(() => {});
      if (listed("fail", command)) throw "Database error: disk I/O error";
      if (command.startsWith("plugin:")) return console.log(command, args);
      if (listed("empty", command)) return null;
      if (!answers[command]) throw `Command ${command} not found`;
      return structuredClone(answers[command](args));
    },
    listen: () => () => {},
  };
})();
