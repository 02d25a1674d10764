// Takes pictures of the pages in the web view that people get: npm run pictures -- FOLDER [NAME...]
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { serve } from "./serve.mjs";

const DRIVER = "http://127.0.0.1:1421";
const BROWSER = "/usr/lib/x86_64-linux-gnu/webkit2gtk-4.1/MiniBrowser";

/** Presses the first button with a label, or another one of them. */
const press = (label, at = 0) =>
  `[...document.querySelectorAll("main button")].filter((each) => each.textContent === "${label}")[${at}].click()`;
const scrollDown = "document.querySelector('.main').scrollTop = 10000";

/** Name, address, and what to do on the page before the picture. */
const PICTURES = [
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
  ["collapsed", "/settings", "document.querySelector('button.nav-item').click()"],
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
const SIZES = [
  ["", 1200, 800],
  ["-small", 900, 600],
];

const [folder, ...names] = process.argv.slice(2);
if (!folder) throw new Error("Say in which folder to put the pictures.");
mkdirSync(folder, { recursive: true });

const server = await serve();
const driver = spawn("WebKitWebDriver", ["--port=1421"], { stdio: "ignore" });
await sleep(1000);

async function ask(method, path, body) {
  const response = await fetch(DRIVER + path, { method, body: body && JSON.stringify(body) });
  const { value } = await response.json();
  if (!response.ok) throw new Error(value.message);
  return value;
}

/** Waits for the window to take the splash's place, and for its page; a picture shows why they don't come. */
async function drawn(run) {
  for (let tries = 0; tries < 100; tries++) {
    if (await run("return !document.querySelector('#splash, .late')")) return;
    await sleep(50);
  }
}

try {
  const { sessionId } = await ask("POST", "/session", {
    capabilities: {
      alwaysMatch: { "webkitgtk:browserOptions": { binary: BROWSER, args: ["--automation"] } },
    },
  });
  const session = (method, path, body) => ask(method, `/session/${sessionId}${path}`, body);
  const run = (script) => session("POST", "/execute/sync", { script, args: [] });

  try {
    for (const [size, width, height] of SIZES) {
      await session("POST", "/window/rect", { width, height });
      // On a busy machine the page learns of it late.
      await sleep(500);
      const [left, top] = await run(`return [${width} - innerWidth, ${height} - innerHeight]`);
      await session("POST", "/window/rect", { width: width + left, height: height + top });
      for (const [name, address, script] of PICTURES) {
        if (names.length > 0 && !names.includes(name)) continue;
        for (const theme of ["dark", "light"]) {
          const url = new URL(address, "http://localhost:1420");
          url.searchParams.set("theme", theme);
          await session("POST", "/url", { url: url.href });
          if (!url.searchParams.has("start")) await drawn(run);
          // A pretended scan ends with its second answer.
          if (url.searchParams.has("scan")) await sleep(700);
          if (script) {
            // The page's own script and first answers come after the window.
            await sleep(300);
            await run(script);
          }
          await sleep(500);
          const picture = await session("GET", "/screenshot");
          writeFileSync(join(folder, `${name}${size}-${theme}.png`), Buffer.from(picture, "base64"));
        }
      }
    }
  } finally {
    await session("DELETE", "");
  }
} finally {
  driver.kill();
  await server.close();
}
