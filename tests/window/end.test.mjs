// The system keeps a process whose thread hangs for ever in a folder that answers no more. A person must not notice.
import assert from "node:assert/strict";
import { execFileSync, spawn, spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { noCloud } from "../cloud/service.mjs";
import { privateHome, programs } from "../driver/driver.mjs";
import { homeWithHangingFolder } from "../driver/hanging_folder.mjs";
import { eicar, putFile } from "../files.mjs";
import { environmentOf, program, until } from "./window.mjs";

const screen = () => execFileSync("import", ["-window", "root", "rgb:-"], { maxBuffer: 1 << 26 }).toString("latin1");

/** The page's processes of all programs in that home. */
function webProcesses(home) {
  return readdirSync("/proc").filter((pid) => {
    try {
      const isOne = readFileSync(`/proc/${pid}/comm`, "utf8").startsWith("WebKit");
      return isOne && readFileSync(`/proc/${pid}/environ`, "utf8").split("\0").includes(`HOME=${home}`);
    } catch {
      return false; // no process, or it has ended
    }
  });
}

function start(home) {
  const started = spawn(program, { env: { ...environmentOf(home), ...noCloud }, stdio: "ignore" });
  const ended = new Promise((resolve) => started.on("exit", resolve));
  const one = { home, end: () => (started.kill("SIGKILL"), ended) };
  programs.add(one);
  ended.then(() => programs.delete(one));
  return started;
}

test("a program that hangs leaves no window behind, and the next one protects", async (t) => {
  const empty = screen();
  const made = await homeWithHangingFolder(t, "Downloads", "a file is read");
  if (!made) return t.skip("no such mounts here");
  const { home, folder, silent } = made;
  const desktop = spawn("/usr/bin/python3", [fileURLToPath(new URL("desktop_services.py", import.meta.url))]);
  t.after(() => desktop.kill());
  let seen = "";
  desktop.stdout.on("data", (lines) => (seen += lines));

  const first = start(home);
  await until("the page has its processes, and the window shows", () => webProcesses(home).length > 1 && screen() !== empty);
  let isSilent = false;
  silent.then(() => (isSilent = true));
  await until("a new file there was read", async () => {
    spawn("cp", [fileURLToPath(import.meta.url), join(folder, "new.txt")]); // which may hang, too
    await sleep(1000);
    return isSilent;
  });
  assert.match(seen, /"icon": {/);
  first.kill("SIGTERM"); // as at the end of a session
  await until("the window is gone, and the tray icon", () => screen() === empty && seen.includes('"icon": null'), 5);
  await until("the page's processes have ended", () => webProcesses(home).length === 0, 15);
  assert.ok(existsSync(`/proc/${first.pid}`), "a thread hangs");

  start(home);
  const file = putFile(home, "Desktop/test.com", eicar);
  await until("the next one protects", () => !existsSync(file), 15);
});

test("without a screen the program says so in one sentence", (t) => {
  const env = { ...environmentOf(privateHome(t)), DISPLAY: ":4711", WAYLAND_DISPLAY: "" };
  const { status, stderr } = spawnSync(program, { env, encoding: "utf8", timeout: 60_000 });
  const told = "An error occurred while running the application: there is no screen for its window.\n";
  assert.deepEqual([status, stderr], [1, told]);
});
