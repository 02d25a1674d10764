// A folder for which another computer or a program answers, and which falls silent: threads that wait for it are freed by
// nobody, not even by the end of the process. All else goes on.
import assert from "node:assert/strict";
import { spawn, spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { describe, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { noCloud } from "../cloud/service.mjs";
import { eicar, putFile } from "../files.mjs";
import { until } from "../until.mjs";
import { Driver, privateHome } from "./driver.mjs";

const asRoot = { skip: process.getuid() !== 0 && "needs root" };
const sideBySide = { ...asRoot, concurrency: 6 };

const moments = [
  "a folder is opened",
  "a folder is listed",
  "a file is looked up",
  "a file is opened",
  "a file is read",
  "a file is closed",
  "a file is taken into quarantine",
  "slow",
];

/** Each begins the next start. The process may stay, but not in the way. */
const ends = {
  quit: (driver) => {
    driver.end();
    new Driver(driver.home, noCloud);
  },
  restart: (driver) => driver.result("startup_restart"),
  kill: (driver) => {
    process.kill(driver.pid, "SIGKILL");
    new Driver(driver.home, noCloud);
  },
};

/** A home with a folder for which a program answers, until that moment; null where no such mounts are possible. `silent`
 * resolves when it has come. */
async function homeWithHangingFolder(t, place, moment, ...kind) {
  let mount, folder;
  // First of all, as nobody can remove a home that holds it.
  t.after(() => {
    mount.kill("SIGKILL");
    spawnSync("umount", ["--lazy", folder]);
  });
  const home = privateHome(t);
  folder = join(home, place);
  mkdirSync(folder, { recursive: true });
  mkdirSync(join(home, "Desktop")); // watched from the start
  mount = spawn("python3", [fileURLToPath(new URL("hanging_folder.py", import.meta.url)), folder, moment, ...kind]);
  const ended = once(mount, "exit").then(() => false);
  if (!(await Promise.race([once(mount.stdout, "data"), ended]))) return null;
  return { home, folder, silent: once(mount.stdout, "data") };
}

/** Real-time protection takes a harmful file from a folder that answers. */
async function isProtected(when, home, seconds) {
  const file = putFile(home, "Desktop/test.com", eicar);
  await until(`a harmful file elsewhere is in quarantine ${when}`, () => !existsSync(file), seconds);
}

const scanned = (driver, seconds) =>
  until("the scan has ended", async () => (await driver.result("get_scan_progress")).status !== "scanning", seconds);

describe("nothing but a folder suffers when it falls silent", sideBySide, () => {
  for (const [index, [place, moment]] of ["Downloads/cloud", "Downloads"]
    .flatMap((place) => moments.map((moment) => [place, moment]))
    .entries()) {
    const how = moment === "slow" ? "which is slow" : `as ${moment}`;
    test(`${place}, ${how}`, async (t) => {
      const made = await homeWithHangingFolder(t, place, moment);
      if (!made) return t.skip("no such mounts here");
      const { home, folder, silent } = made;

      const driver = await Driver.start(home, noCloud);
      driver.send({ id: "scan", command: "start_custom_scan" });
      driver.send({ answer: folder });
      await (moment === "slow" ? sleep(3000) : silent);
      await isProtected("meanwhile", home, 5);

      if (moment === "slow") await driver.result("cancel_scan");
      await scanned(driver, 90);
      await driver.result("start_scan", { scanType: "quick" });
      if (moment !== "slow" || place !== "Downloads") await scanned(driver, 20);

      const end = Object.keys(ends)[index % 3];
      await ends[end](driver);
      await isProtected(`after a ${end}`, home, 15);
    });
  }
});

describe("a folder that a program answers for is protected", sideBySide, () => {
  for (const [place, kind] of [
    ["Downloads", "fuse.davfs"],
    ["Documents/encrypted", "fuse.gocryptfs"],
  ]) {
    test(place, async (t) => {
      const made = await homeWithHangingFolder(t, place, "never", kind);
      if (!made) return t.skip("no such mounts here");
      const { home } = made;

      await Driver.start(home, noCloud);
      const file = putFile(home, join(place, "new.com"), eicar);
      await until("it is in quarantine", () => !existsSync(file), 10);
    });
  }

  test("Pictures, from ransomware", async (t) => {
    const made = await homeWithHangingFolder(t, "Pictures", "never", "fuse.davfs");
    if (!made) return t.skip("no such mounts here");

    const driver = await Driver.start(made.home, noCloud);
    await until("an attack raises an alert", async () => {
      for (const name of ["a", "b", "c"]) putFile(made.folder, `${name}${Date.now()}.locked`, randomBytes(2000));
      await sleep(500);
      return (await driver.result("get_threat_log")).some(({ path }) => path === made.folder);
    });
  });
});
