// What pictures.mjs takes pictures of: a name, the address, and what to do on the page before.

/** Presses the first button with a label, or another one of them. */
const press = (label, at = 0) =>
  `[...document.querySelectorAll("main button")].filter((each) => each.textContent === "${label}")[${at}].click()`;
/** Picks one of a few choices. */
const choose = (label) =>
  `[...document.querySelectorAll(".choice label")].find((each) => each.textContent === "${label}").click()`;
/** Leads to a section of the page, by its id. */
const show = (id) => `document.getElementById("${id}").scrollIntoView()`;
/** Types a password, as a person would, and has it checked. */
const checkPassword = (password) =>
  `document.querySelector("[type=password]").focus(); document.execCommand("insertText", false, "${password}"); ${press("Check")}`;
const scrollDown = "document.querySelector('.main').scrollTop = 10000";
const scrollTo = (heading) =>
  `[...document.querySelectorAll("h2")].find((each) => each.textContent === "${heading}").scrollIntoView()`;
const scrollSoon = `setTimeout(() => { ${scrollDown} }, 200)`;
/** For a button that the first press brings. */
const pressSoon = (label) => `setTimeout(() => { ${press(label)}; ${scrollSoon} }, 100)`;
/** Answers the question that was just asked with yes. */
const agree = 'document.querySelector("[role=alertdialog] .danger").click()';
const findFiles = `${press("Find on /")}; ${press("Find duplicates in your folders")};
  document.querySelector("#large").scrollIntoView()`;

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
  [
    "dashboard-not-quarantined",
    "/?status=threats&fail=recheck_findings",
    `${press("Quarantine 5 files")}; setTimeout(() => document.querySelector(".dialog .primary").click(), 100)`,
  ],
  ["dashboard-alerts", "/?status=alerts"],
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
  ["dashboard-no-cloud", "/?cloud=none&offline&excluded"],
  ["protection", "/protection"],
  ["protection-end", "/protection?integrity=watched", scrollDown],
  ["protection-no-cloud", "/protection?cloud=none&offline&excluded"],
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
  [
    "protection-setup",
    "/protection?fail=fix_vulnerability",
    `${press("Fix")}; document.querySelector("details").open = true; ${show("setup")}`,
  ],
  [
    "protection-setup-fixed",
    "/protection",
    `${press("Fix")}; setTimeout(() => { ${show("setup")} }, 200)`,
  ],
  ["protection-setup-well", "/protection?list=empty", show("setup")],
  ["protection-setup-loading", "/protection?silent=check_vulnerabilities,get_backup_stats", show("setup")],
  ["protection-setup-failed", "/protection?fail=check_vulnerabilities,list_backups", show("setup")],
  [
    "protection-backups",
    "/protection",
    `${show("backups")}; setTimeout(() => { ${press("Restore v2", 1)} }, 100);
      setTimeout(() => document.querySelector(".dialog .primary").click(), 200);
      setTimeout(() => document.querySelectorAll("#backups .button.more")[1].click(), 400)`,
  ],
  [
    "protection-backups-question",
    "/protection",
    `${show("backups")}; setTimeout(() => { ${press("Restore v1")} }, 100)`,
  ],
  ["protection-backups-protected", "/protection?backups=protected", show("backups")],
  ["protection-unread", "/protection?fail=get_module_coverage"],
  ["health", "/health"],
  ["health-unread", "/health", `document.querySelector(".section + .more").open = true`],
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
  ["settings-exclude", "/settings", press("Exclude a folder")],
  ["settings-password-off", "/settings?lock=off", scrollDown],
  ["settings-password-on", "/settings?lock=on", scrollDown],
  ["settings-password-company", "/settings?lock=managed", scrollDown],
  ["settings-password-set", "/settings?lock=off", `${press("Set a password")}; ${scrollSoon}`],
  ["settings-password-change", "/settings?lock=on", `${press("Change")}; ${pressSoon("Save")}`],
  ["settings-password-turn-off", "/settings?lock=on", `${press("Turn off")}; ${pressSoon("Turn off")}`],
  [
    "settings-password-forgot",
    "/settings?lock=on&silent=uninstall_lock_forgot",
    `${press("Forgot it?")}; ${pressSoon("Sign in and turn it off")}`,
  ],
  [
    "settings-password-done",
    "/settings?lock=on",
    `${press("Forgot it?")}; ${pressSoon("Sign in and turn it off")}`,
  ],
  ["settings-password-windows", "/settings?os=windows", scrollDown],
  ["settings-member", "/settings?member=company", scrollDown],
  [
    "settings-member-own",
    "/settings?member=own",
    `document.querySelector("#organisation summary").click(); ${scrollDown}`,
  ],
  [
    "settings-member-first",
    "/settings?member=first&fail=fleet_report_now",
    `${press("Report now")}; ${scrollDown}`,
  ],
  ["settings-member-failing", "/settings?member=failing", scrollDown],
  ["settings-leave", "/settings?member=company", press("Leave organisation")],
  [
    "settings-leaving",
    "/settings?member=own&silent=fleet_leave",
    `${press("Take this computer out")}; setTimeout(() => document.querySelector(".dialog .danger").click(), 100)`,
  ],
  [
    "settings-leave-failed",
    "/settings?member=company&fail=fleet_leave",
    `${press("Leave organisation")}; setTimeout(() => document.querySelector(".dialog .danger").click(), 100)`,
  ],
  ["settings-join", "/settings", scrollDown],
  [
    "settings-join-key",
    "/settings?fail=fleet_enroll",
    `document.querySelector("#organisation .field").focus(); document.execCommand("insertText", false, "7K3M-X9TD-42HW");
     ${press("Join")}; setTimeout(() => { ${scrollDown} }, 200)`,
  ],
  ["settings-join-signed-in", "/settings?user", scrollDown],
  [
    "settings-join-invited",
    "/settings?user&invited=declined&silent=fleet_join_invitation",
    `${press("Join Marlow & Finch")}; ${scrollDown}`,
  ],
  ["settings-join-unreadable", "/settings?member=unreadable", scrollDown],
  ["settings-join-unknown", "/settings?silent=fleet_status", scrollDown],
  ["invitation", "/?user&invited=company"],
  [
    "invitation-joining",
    "/?user&invited=own&silent=fleet_join_invitation",
    "document.querySelector('.dialog .primary').click()",
  ],
  [
    "invitation-failed",
    "/?user&invited=company&fail=fleet_join_invitation",
    "document.querySelector('.dialog .primary').click()",
  ],
  ["watching-notice", "/?member=company&told=no"],
  ["scan-new", "/scan"],
  ["scan-first", "/scan?list=empty"],
  ["scan-waiting", "/scan?status=threats"],
  ["scan-refused", "/scan?fail=start_scan", press("Start")],
  ["scan-unread-lists", "/scan?fail=get_scan_history,get_scan_schedule"],
  ["scan-running", "/scan?scan=running&status=threats"],
  ["scan-paused", "/scan?scan=paused&status=threats"],
  ["scan-asking", "/scan?scan=asking&status=threats"],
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
  ["scan-clean-no-cloud", "/scan?scan=clean&cloud=none"],
  ["scan-not-checked", "/scan?scan=unread"],
  ["scan-stopped", "/scan?scan=stopped"],
  ["scan-nothing", "/scan?scan=nothing"],
  ["files-searching", "/performance?search=running", findFiles],
  ["files-found", "/performance", `${findFiles}; setTimeout(() => ${show("large")}, 200)`],
  ["files-found-copies", "/performance", `${findFiles}; setTimeout(() => ${show("duplicates")}, 200)`],
  [
    "files-not-moved",
    "/performance?os=windows",
    `${findFiles}; setTimeout(() => document.querySelector("#large .tick").click(), 100);
     setTimeout(() => { ${press("Move 1 to the Recycle Bin (41.2 GB)")} }, 200);
     setTimeout(() => ${agree}, 300)`,
  ],
  ["quarantine", "/quarantine"],
  ["quarantine-empty", "/quarantine?list=empty"],
  ["quarantine-alerts", "/quarantine?status=alerts"],
  ["quarantine-reviews", "/quarantine?status=alerts&list=reviews"],
  ["quarantine-gone", "/quarantine?status=attention&list=reviews"],
  ["quarantine-long", "/quarantine?list=long", "document.querySelector('.main').scrollTop = 200000"],
  ["quarantine-unread", "/quarantine?fail=get_quarantine_items,get_detection_history"],
  ["quarantine-delete", "/quarantine", press("Delete")],
  ["quarantine-restored", "/quarantine", `${press("Restore")}; setTimeout(() => ${agree}, 300)`],
  ["threat-waiting", "/threat/threat-0?status=threats"],
  ["threat-alert", "/threat/alert-0?status=alerts"],
  ["threat-quarantined", "/threat/threat-4"],
  ["threat-settled", "/threat/threat-6"],
  ["threat-unknown", "/threat/other"],
  ["firewall", "/firewall"],
  ["firewall-off", "/firewall?firewall=off&fail=open_mac_settings", press("Open System Settings")],
  ["firewall-loading", "/firewall?silent=get_firewall_profile_status"],
  ["firewall-unread", "/firewall?fail=get_firewall_profile_status"],
  ["web-protection", "/web-protection"],
  [
    "web-protection-on",
    "/web-protection?web=on",
    `${press("Check that it works")}; ${press("Not a scam? Tell us")}`,
  ],
  ["web-protection-end", "/web-protection?web=on", scrollDown],
  ["web-protection-off", "/web-protection?web=off&list=empty"],
  ["web-protection-starting", "/web-protection?web=starting&list=empty"],
  ["web-protection-broken", "/web-protection?web=broken&fail=forget_stopped_sites", press("Clear the list")],
  [
    "web-protection-changing",
    "/web-protection?web=off&silent=set_web_protection",
    "document.querySelector('.switch').click()",
  ],
  ["web-protection-company", "/web-protection?web=company"],
  ["web-protection-allow", "/web-protection?web=on", press("Allow this site")],
  ["web-protection-loading", "/web-protection?silent=web_protection_status"],
  ["web-protection-failed", "/web-protection?fail=web_protection_status"],
  ["cutoff", "/?cutoff=on"],
  ["cutoff-banner", "/?cutoff=on", "document.querySelector('.dialog .button').click()"],
  ["cutoff-trial", "/?cutoff=trial"],
  ["cutoff-waits", "/?cutoff=waits"],
  ["cutoff-bare", "/?cutoff=bare"],
  [
    "cutoff-refused",
    "/?cutoff=on",
    `(() => {
      const field = document.querySelector(".code");
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(field, "b3zn-6yhf-xxxx");
      field.dispatchEvent(new Event("input", { bubbles: true }));
      setTimeout(() => document.querySelector("form .button").click(), 50);
    })()`,
  ],
  ["whats-new", "/whats-new"],
  ["whats-new-available", "/whats-new?update=available"],
  ["whats-new-downloading", "/whats-new?update=downloading"],
  ["whats-new-unread", "/whats-new?update=error&fail=get_release_notes"],
  ["whats-new-loading", "/whats-new?update=checking&silent=get_release_notes"],
  ["whats-new-none", "/whats-new?list=empty"],
  ["whats-new-no-cloud", "/whats-new?cloud=none"],
  ["whats-new-dialog", "/?updated=notes"],
  ["whats-new-dialog-no-cloud", "/?updated&cloud=none"],
  ["whats-new-dialog-loading", "/?updated&silent=get_release_notes"],
  ["update-failed", "/settings?update=available&cut", scrollTo("App Updates")],
  ["update-downloading", "/settings?update=downloading", scrollTo("App Updates")],
  ["update-refused", "/settings?update=ready", `${scrollTo("App Updates")}; ${press("Restart & update")}`],
  ["update-not-installed", "/settings?update=ready&notinstalled", scrollTo("App Updates")],
  ["update-blocked", "/settings?update=available&blocked", scrollTo("App Updates")],
  ["whats-new-blocked", "/whats-new?update=available&blocked"],
  ["update-none", "/settings", scrollTo("App Updates")],
  ["update-unchecked", "/settings?update=idle", scrollTo("App Updates")],
  ["update-error", "/settings?update=error", scrollTo("App Updates")],
  ["software", "/software"],
  ["software-checked", "/software", press("Check now")],
  ["software-apps", "/software?os=windows&software=apps"],
  [
    "software-ignored",
    "/software?os=windows&software=apps",
    `document.querySelector(".more summary").click(); ${scrollDown}`,
  ],
  ["software-close", "/software?os=windows&software=apps", press("Update")],
  ["software-refused", "/software?os=windows&software=apps", press("Ignore")],
  ["privacy", "/privacy?user"],
  ["privacy-clean", "/privacy?user&breaches=none&asked", checkPassword("letmein")],
  ["privacy-signed-out", "/privacy"],
  ["privacy-waiting", "/privacy?user&breaches=waiting", press("Check now")],
  ["privacy-failed", "/privacy?user&fail=breach_watch_status"],
  [
    "privacy-refused",
    "/privacy?user&two-factor&fail=breach_watch_check_now,set_setting,check_password_breach",
    `${press("Check now")}; document.querySelector(".tick").click(); ${checkPassword("a")}`,
  ],
  ["privacy-newer", "/privacy?user&breaches=newer"],
  ["usage", "/usage"],
  ["usage-start", "/usage?os=windows&usage=stopped"],
  ["usage-today", "/usage?os=windows"],
  ["usage-month", "/usage?os=windows", choose("30 days")],
  ["usage-off", "/usage?os=windows&usage=off&fail=usage_start,usage_battery", press("Start counting")],
  ["usage-empty", "/usage?os=windows&usage=empty&silent=usage_battery"],
  ["usage-loading", "/usage?os=windows&silent=usage_report"],
  ["usage-failed", "/usage?fail=usage_status"],
  ["usage-settings", "/settings?os=windows", scrollDown],
  ["watching", "/watching"],
  ["watching-removed", "/watching?removed", press("Undo")],
  ["watching-report", "/watching?os=windows&removed"],
  [
    "watching-partly",
    "/watching?os=windows&partly&list=empty",
    `${press("Remove all not so safe (2)")}; setTimeout(() => document.querySelector("[role=alertdialog] .primary").click(), 100)`,
  ],
  [
    "watching-known",
    "/watching?os=windows&fail=set_watcher_known",
    `${press("I know this one")}; document.querySelector("summary").click()`,
  ],
  ["watching-loading", "/watching?os=windows&silent=look_at_watchers"],
  ["watching-failed", "/watching?os=windows&fail=look_at_watchers"],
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
  ["account-temporary", "/settings?user=Rosa%20Lindqvist&temporary"],
  [
    "account-temporary-menu",
    "/settings?user=Rosa%20Lindqvist&temporary",
    "document.querySelector('.account').click()",
  ],
  ["account-waiting", "/settings?silent=sign_in", "document.querySelector('.account').click()"],
  ["account-refused", "/threat/threat-4?fail=sign_in", "document.querySelector('.account').click()"],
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
  ["performance", "/performance"],
  ["performance-loading", "/performance?silent=diagnose_slowness,scan_junk&fail=get_startup_list"],
  [
    "performance-processes",
    "/performance?load=high",
    "document.querySelectorAll('.more summary')[0].click()",
  ],
  ["performance-fixed", "/performance?os=windows", press("Flush")],
  [
    "performance-for-windows",
    "/performance",
    `document.querySelector(".section + .more").open = true; ${scrollSoon}`,
  ],
  ["performance-refused", "/performance?os=windows", press("Set shortcut")],
  [
    "performance-cleaning",
    "/performance?junk=cleaning",
    `${press("Clean 1.8 GB")}; setTimeout(() => ${agree}, 100)`,
  ],
  ["performance-cleaned", "/performance", `${press("Clean 1.8 GB")}; setTimeout(() => ${agree}, 100)`],
  ["performance-windows", "/performance?os=windows"],
  ["performance-middle", "/performance", "document.querySelector('.main').scrollTop = 760"],
  ["performance-end", "/performance", scrollDown],
];
