// Stands in for the core, to look at the pages without the program. The address says what it answers:
//   /settings?theme=light&os=windows&status=partial&start=failed
// and which commands fail, answer with nothing, or never answer:
//   /settings?fail=set_setting,set_gaming_mode&empty=get_settings&silent=get_protection_status
// What it answers about scans stands in scans.js.
// With &user=NAME somebody is signed in, with &picture in the title bar.
(() => {
  const asked = new URLSearchParams(location.search);
  const listed = (name, command) => (asked.get(name) ?? "").split(",").includes(command);
  const status = asked.get("status") ?? "protected";

  const picture = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><path fill="#b97d08" d="M0 0h2v2H0Z"/></svg>';

  const modules = [
    { id: "realtime", name: "Real-Time Protection", enabled: true, status: "active" },
    { id: "ransomware", name: "Ransomware Alert", enabled: true, status: "active" },
    {
      id: "usb-guard",
      name: "USB Guard",
      enabled: status !== "partial",
      status: status === "partial" ? "inactive" : "active",
    },
    { id: "webcam", name: "Webcam Alert", enabled: false, status: "unavailable" },
  ];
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
    overall_status: status,
    security_score: { protected: 100, partial: 66, threats: 40, "at-risk": 20, attention: 80, disabled: 0 }[
      status
    ],
    unresolved_threats: status === "threats" ? 5 : 0,
    findings: {
      total: 12,
      quarantined: 9,
      needs_action: 0,
      marked_safe: 1,
      restored: 0,
      gone: 1,
      cleared: 1,
      blocked_by_windows: 0,
      alerts_to_review: 0,
      to_check: status === "attention" ? 2 : 0,
    },
    real_time_protection: modules[0].enabled,
    runs_in_app: true,
    definition_version: "2025.03.07",
    last_definition_update: "2025-03-07 08:02:00",
    known_threats: 4812377,
    modules,
    blocked_folders: [],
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
