// Takes pictures of the pages in the web view that people get: npm run pictures -- FOLDER [NAME...]
//   --size 900x600@125   the window's size and its text's in percent, as often as wanted
//   --names              with long, Arabic, Hebrew and emoji names of files
//   --theme dark         in one theme alone
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { parseArgs } from "node:util";
import { PICTURES } from "./pictured.mjs";
import { serve } from "./serve.mjs";

const BROWSER = "/usr/lib/x86_64-linux-gnu/webkit2gtk-4.1/MiniBrowser";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    size: { type: "string", multiple: true, default: ["1200x800", "900x600"] },
    names: { type: "boolean", default: false },
    theme: { type: "string", multiple: true, default: ["dark", "light"] },
  },
});
const [folder, ...names] = positionals;
if (!folder) throw new Error("Say in which folder to put the pictures.");
mkdirSync(folder, { recursive: true });

// Beside other servers: each takes the next port.
const server = await serve({ strictPort: false, ws: false });
const address = new URL(server.resolvedUrls.local[0]);
const driverPort = Number(address.port) + 1000;

async function ask(method, path, body) {
  const response = await fetch(`http://127.0.0.1:${driverPort}${path}`, {
    method,
    body: body && JSON.stringify(body),
  });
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

async function takePictures(size, scale) {
  const [width, height] = size.split(/[x@]/).map(Number);
  const { sessionId } = await ask("POST", "/session", {
    capabilities: {
      alwaysMatch: { "webkitgtk:browserOptions": { binary: BROWSER, args: ["--automation"] } },
    },
  });
  const session = (method, path, body) => ask(method, `/session/${sessionId}${path}`, body);
  const run = (script) => session("POST", "/execute/sync", { script, args: [] });

  try {
    await session("POST", "/window/rect", { width, height });
    // On a busy machine the page learns of it late.
    await sleep(500);
    // Larger text makes the page's own pixels larger.
    const [innerWidth, innerHeight] = await run("return [innerWidth, innerHeight]");
    await session("POST", "/window/rect", {
      width: Math.round(2 * width - innerWidth * scale),
      height: Math.round(2 * height - innerHeight * scale),
    });
    for (const [name, page, script] of PICTURES) {
      if (names.length > 0 && !names.includes(name)) continue;
      for (const theme of values.theme) {
        const url = new URL(page, address);
        url.searchParams.set("theme", theme);
        if (values.names) url.searchParams.set("names", "");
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
        writeFileSync(join(folder, `${name}-${size}-${theme}.png`), Buffer.from(picture, "base64"));
      }
    }
  } finally {
    await session("DELETE", "");
  }
}

try {
  for (const size of values.size) {
    const scale = Number(size.split("@")[1] ?? 100) / 100;
    const driver = spawn("WebKitWebDriver", [`--port=${driverPort}`], {
      stdio: "ignore",
      // As when people choose larger text for their desktop.
      env: { ...process.env, GDK_DPI_SCALE: scale },
    });
    try {
      while (!(await fetch(`http://127.0.0.1:${driverPort}/status`).catch(() => null))) await sleep(100);
      await takePictures(size, scale);
    } finally {
      driver.kill();
    }
  }
} finally {
  await server.close();
}
