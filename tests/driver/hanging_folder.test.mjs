// A folder whose disk answers no more, as on another computer, hangs threads that not even the end of the process frees.
import assert from "node:assert/strict";
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { fileURLToPath } from "node:url";
import { noCloud } from "../cloud/service.mjs";
import { until } from "../until.mjs";
import { Driver, privateHome } from "./driver.mjs";

const asRoot = { skip: process.getuid() !== 0 && "needs root" };

const letterIn = (folder) => ({ path: join(folder, "letter.txt") });
const cases = {
  "a watched folder": async (driver, folder) => {
    assert.equal((await driver.call("backup_file", letterIn(folder))).error, "Its folder does not answer.");
    assert.deepEqual(await driver.result("list_backups"), [], "nobody else's versions wait for it");
  },
  "a file that a command reads": (driver, folder) => {
    driver.send({ id: "hangs", command: "backup_file", args: letterIn(folder) });
  },
};

/** A home with a folder for which a program answers, until it falls silent; null where no such mounts are possible. */
async function homeWithHangingFolder(t, name, ...how) {
  let mount, folder;
  // First of all, as nobody can remove a home that holds it.
  t.after(() => {
    mount.kill("SIGKILL");
    spawnSync("umount", ["--lazy", folder]);
  });
  const home = privateHome(t);
  folder = join(home, name);
  mkdirSync(folder);
  mount = spawn("python3", [fileURLToPath(new URL("hanging_folder.py", import.meta.url)), folder, ...how]);
  const ended = once(mount, "exit").then(() => false);
  return (await Promise.race([once(mount.stdout, "data"), ended])) ? { home, folder } : null;
}

for (const [what, begin] of Object.entries(cases)) {
  test(`the program starts anew beside ${what} that answers no more`, asRoot, async (t) => {
    const how = what === "a watched folder" ? [] : ["lists"];
    const made = await homeWithHangingFolder(t, "Documents", ...how);
    if (!made) return t.skip("no such mounts here");
    const { home, folder } = made;

    const driver = await Driver.start(home, noCloud);
    await driver.result("set_gaming_mode", { enabled: true });
    await begin(driver, folder);
    await driver.result("startup_restart");
    const starts = () => driver.lines.filter((line) => "ready" in line || "failed" in line);
    await until("it has started again", () => starts().length === 2);
    assert.deepEqual(starts()[1], { ready: true });
    assert.equal(await driver.result("get_gaming_mode"), true, "with the same store");
  });
}

test("a scan ends though a folder falls silent in its middle", asRoot, async (t) => {
  const made = await homeWithHangingFolder(t, "elsewhere", "lists");
  if (!made) return t.skip("no such mounts here");
  const { home, folder } = made;

  const driver = await Driver.start(home, noCloud);
  driver.send({ id: "scan", command: "start_custom_scan" });
  driver.send({ answer: folder });
  const progress = await until("it has ended", async () => {
    const now = await driver.result("get_scan_progress");
    return now.status === "completed" && now;
  }, 20);
  assert.equal(progress.not_checked, 1);
});
