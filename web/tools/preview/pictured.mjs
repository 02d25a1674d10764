// What pictures.mjs takes pictures of: a name, the address, and what to do on the page before.

/** Presses the first button with a label, or another one of them. */
const press = (label, at = 0) =>
  `[...document.querySelectorAll("main button")].filter((each) => each.textContent === "${label}")[${at}].click()`;
/** Types a password, as a person would, and has it checked. */
const checkPassword = (password) =>
  `document.querySelector("[type=password]").focus(); document.execCommand("insertText", false, "${password}"); ${press("Check")}`;
const scrollDown = "document.querySelector('.main').scrollTop = 10000";

const checkWebsite = (address) =>
  `document.querySelector(".asked .field").focus(); document.execCommand("insertText", false, "${address}"); ${press("Check")};
  setTimeout(() => { document.querySelector("details")?.setAttribute("open", ""); document.querySelector(".verdict, .working, .error")?.scrollIntoView({ block: "center" }) }, 200)`;
const testKeyboard = `
  pressKeys = (...codes) => codes.forEach((code) => dispatchEvent(new KeyboardEvent("keydown", { code, key: code.at(-1) })));
  ${press("Test the keyboard")};
  setTimeout(() => pressKeys("Escape", "F1", "F2", ..."QWERTYASDF".split("").map((key) => "Key" + key), "Space"), 50)`;

export const PICTURES = [
  ["dashboard", "/"],
  ["dashboard-end", "/", scrollDown],
  ["dashboard-first", "/?list=empty&offline"],
  ["dashboard-threats", "/?status=threats"],
  ["dashboard-decision", "/?status=threats", press("Quarantine")],
  ["dashboard-alerts", "/?status=alerts&list=reviews"],
  ["dashboard-attention", "/?status=attention"],
  ["dashboard-partial", "/?status=partial"],
  [
    "dashboard-refused",
    "/?status=partial&broken&fail=toggle_protection_module",
    press("Start USB Guard again"),
  ],
  ["dashboard-at-risk", "/?status=at-risk"],
  ["dashboard-disabled", "/?status=disabled"],
  ["dashboard-blocked", "/?blocked"],
  ["dashboard-unread", "/?status=unread"],
  ["dashboard-loading", "/?silent=get_protection_status,get_scan_history,get_detection_history"],
  [
    "dashboard-failed",
    "/?status=threats&fail=get_protection_status,get_scan_history,get_detection_history,get_app_stats",
  ],
  ["dashboard-scanning", "/?scan=running"],
  ["protection", "/protection"],
  ["protection-end", "/protection?integrity=watched", scrollDown],
  ["protection-partial", "/protection?status=partial"],
  ["protection-broken", "/protection?status=at-risk&broken&blocked"],
  [
    "protection-refused",
    "/protection?status=disabled&blocked&integrity=changed&fail=toggle_protection_module",
    `${press("Open Full Disk Access")}; document.querySelector(".switch").click()`,
  ],
  [
    "protection-changed",
    "/protection?integrity=changed&fail=update_definitions",
    `${press("Check now")}; setTimeout(() => { ${scrollDown} }, 200)`,
  ],
  ["protection-offline", "/protection?offline&integrity=none&list=empty", scrollDown],
  ["protection-question", "/protection", "document.querySelector('.switch').click()"],
  ["protection-loading", "/protection?silent=get_protection_status,verify_integrity"],
  ["protection-failed", "/protection?fail=get_protection_status,verify_integrity"],
  ["protection-unread", "/protection?fail=get_module_coverage"],
  ["health", "/health"],
  ["health-end", "/health", scrollDown],
  ["health-readings", "/health?os=windows&readings"],
  [
    "health-readings-middle",
    "/health?os=windows&readings",
    "document.querySelector('.main').scrollTop = 620",
  ],
  ["health-readings-end", "/health?os=windows&readings", scrollDown],
  ["health-checking", "/health?silent=get_device_health,get_connected_devices"],
  ["health-failed", "/health?fail=get_device_health,get_connected_devices"],
  ["health-website", "/health", checkWebsite("harbourbooks.ended.example")],
  ["health-website-unsafe", "/health", checkWebsite("superfish.example")],
  ["health-website-checking", "/health?silent=check_website", checkWebsite("example.org")],
  ["health-website-refused", "/health", checkWebsite("")],
  ["health-keyboard", "/health", testKeyboard],
  [
    "health-number-pad",
    "/health",
    `${testKeyboard}; setTimeout(() => pressKeys("Numpad5", "PageUp", "MediaPlay"), 100)`,
  ],
  ["settings", "/settings"],
  [
    "settings-refused",
    "/settings?fail=set_setting,set_gaming_mode,set_autostart_enabled",
    "for (const each of document.querySelectorAll('.switch')) each.click()",
  ],
  ["settings-unread", "/settings?fail=get_settings"],
  ["settings-carried-over", "/settings?carried&list=empty&fail=set_scan_schedule", scrollDown],
  ["settings-end", "/settings", scrollDown],
  ["scan-new", "/scan"],
  ["scan-first", "/scan?list=empty"],
  ["scan-waiting", "/scan?status=threats"],
  ["scan-refused", "/scan?fail=start_scan", press("Start")],
  ["scan-unread-lists", "/scan?fail=get_scan_history,get_scan_schedule"],
  ["scan-running", "/scan?scan=running"],
  ["scan-paused", "/scan?scan=paused"],
  [
    "scan-silent",
    "/scan?scan=silent",
    "import('/src/stores/scan.ts').then(({ scan }) => scan.set({ serviceSilent: true }))",
  ],
  ["scan-findings", "/scan?scan=findings&status=threats"],
  [
    "scan-decisions",
    "/scan?scan=findings&status=threats&fail=trust_reported_threat",
    `${press("Not a threat")}; ${press("Quarantine", 1)}; document.querySelectorAll(".more")[2].click()`,
  ],
  ["scan-settled", "/scan?scan=settled"],
  ["scan-clean", "/scan?scan=clean"],
  ["scan-not-checked", "/scan?scan=unread"],
  ["scan-stopped", "/scan?scan=stopped"],
  ["scan-nothing", "/scan?scan=nothing"],
  ["quarantine", "/quarantine"],
  ["quarantine-empty", "/quarantine?list=empty"],
  ["quarantine-reviews", "/quarantine?list=reviews&status=threats"],
  ["quarantine-long", "/quarantine?list=long", "document.querySelector('.main').scrollTop = 200000"],
  ["quarantine-unread", "/quarantine?fail=get_quarantine_items,get_detection_history"],
  ["quarantine-delete", "/quarantine", press("Delete")],
  ["threat-waiting", "/threat/threat-0?status=threats"],
  ["threat-quarantined", "/threat/threat-4"],
  ["threat-unknown", "/threat/other"],
  ["privacy", "/privacy?user"],
  ["privacy-clean", "/privacy?user&breaches=none&asked", checkPassword("letmein")],
  ["privacy-signed-out", "/privacy"],
  ["privacy-waiting", "/privacy?user&breaches=waiting", press("Check now")],
  ["privacy-failed", "/privacy?user&fail=breach_watch_status"],
  [
    "privacy-refused",
    "/privacy?user&fail=breach_watch_check_now,set_setting,check_password_breach",
    `${press("Check now")}; document.querySelector(".tick").click(); ${checkPassword("a")}`,
  ],
  ["privacy-newer", "/privacy?user&breaches=newer"],
  ["partial", "/privacy?status=partial"],
  ["threats", "/settings?status=threats"],
  ["checking", "/settings?fail=get_protection_status,get_ai_engine_status"],
  ["windows", "/settings?os=windows"],
  [
    "long-name",
    "/settings?os=windows",
    `document.querySelector(".facts").insertAdjacentHTML("beforeend",
      '<span class="membership">Managed by The Northern Counties Association of Independent Bookbinders</span>')`,
  ],
  ["account", "/settings?user=Rosa%20Lindqvist", "document.querySelector('.account').click()"],
  ["account-picture", "/settings?user=Rosa%20Lindqvist&picture"],
  ["account-waiting", "/settings?silent=sign_in", "document.querySelector('.account').click()"],
  ["account-refused", "/settings?fail=sign_in", "document.querySelector('.account').click()"],
  ["collapsed", "/settings", "import('/src/stores/app.ts').then(({ app }) => app.toggleSidebar())"],
  [
    "question",
    "/settings",
    "import('/src/stores/protection.ts').then(({ protection }) => protection.toggleRealTimeProtection())",
  ],
  ["page-broken", "/settings?empty=get_settings"],
  ["window-broken", "/?status=nonsense"],
  ["splash", "/?start=slow"],
  ["splash-failed", "/?start=failed"],
];
