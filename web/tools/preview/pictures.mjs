// Takes pictures of the pages in the web view that people get: npm run pictures -- FOLDER [NAME...]
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { serve } from "./serve.mjs";

const DRIVER = "http://127.0.0.1:1421";
const BROWSER = "/usr/lib/x86_64-linux-gnu/webkit2gtk-4.1/MiniBrowser";

/** Name, address, and what to do on the page before the picture. */
const PICTURES = [
  ["dashboard", "/"],
  ["settings", "/settings"],
  [
    "settings-refused",
    "/settings?fail=set_setting,set_gaming_mode,set_autostart_enabled",
    "for (const each of document.querySelectorAll('.switch')) each.click()",
  ],
  ["settings-unread", "/settings?fail=get_settings"],
  ["partial", "/scan?status=partial"],
  ["threats", "/settings?status=threats"],
  ["checking", "/settings?fail=get_protection_status,get_ai_engine_status"],
  ["windows", "/settings?os=windows"],
  [
    "long-name",
    "/settings?os=windows",
    `document.querySelector(".facts").insertAdjacentHTML("beforeend",
      '<span class="membership">Managed by The Northern Counties Association of Independent Bookbinders</span>')`,
  ],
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

/** Waits for the window to take the splash's place; a picture shows why it doesn't. */
async function drawn(run) {
  for (let tries = 0; tries < 100; tries++) {
    if (await run("return !document.getElementById('splash')")) return;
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
      const [left, top] = await run(`return [${width} - innerWidth, ${height} - innerHeight]`);
      await session("POST", "/window/rect", { width: width + left, height: height + top });
      for (const [name, address, script] of PICTURES) {
        if (names.length > 0 && !names.includes(name)) continue;
        for (const theme of ["dark", "light"]) {
          const url = new URL(address, "http://localhost:1420");
          url.searchParams.set("theme", theme);
          await session("POST", "/url", { url: url.href });
          if (!url.searchParams.has("start")) await drawn(run);
          if (script) await run(script);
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
