// Ransomware at work beside people at work: only the first raises alerts. With LONG=1 also once everything had time to
// be looked at again, and when ransomware comes into the folders where somebody worked.
import assert from "node:assert/strict";
import { execFile, spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { chmodSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { until } from "../until.mjs";
import { Driver, needsRoot, privateHome } from "./driver.mjs";

/** Seconds until an alert. Beside other tests, the computer may be slow. */
const longest = process.env.LONG ? 35 : 60;
const script = fileURLToPath(new URL("file_scenes.py", import.meta.url));
const scenes = (...what) => promisify(execFile)("/usr/bin/python3", [script, ...what]);
const foldersIn = (folder) => readdirSync(folder).map((name) => join(folder, name));

/** Those of the folders that no alert is about. */
async function withoutAlert(driver, folders) {
  const alerts = (await driver.result("get_threat_log")).map(({ path }) => `${path}/`);
  return folders.filter((folder) => !alerts.some((path) => path.startsWith(`${folder}/`)));
}
async function allAlert(driver, folders) {
  let left;
  const isNoneLeft = async () => (left = await withoutAlert(driver, folders)).length === 0;
  const fail = ({ message }) => assert.fail(`${message}: ${left}`);
  await until("every attack raises an alert", isNoneLeft, longest).catch(fail);
}

/** The program in a home where every scene has its folder, once it watches them. */
async function startAmongScenes(t) {
  const home = privateHome(t);
  const documents = join(home, "Documents");
  await scenes("prepare", documents);
  const driver = await Driver.start(home);
  const first = join(documents, "first");
  mkdirSync(first);
  await until("the folders are watched", async () => {
    // Names like these are enough for an alert.
    for (const name of ["a", "b", "c"]) writeFileSync(join(first, `${name}${Date.now()}.locked`), randomBytes(2000));
    await wait(500);
    return (await withoutAlert(driver, [first])).length === 0;
  });
  return { home, documents, driver };
}

test("ransomware raises alerts, and ordinary work doesn't", async (t) => {
  const { documents, driver } = await startAmongScenes(t);
  await Promise.all([scenes("play", documents), allAlert(driver, foldersIn(join(documents, "attacks")))]);
  await wait(process.env.LONG ? longest * 1000 : 3000);
  const work = foldersIn(join(documents, "work"));
  assert.deepEqual(await withoutAlert(driver, work), work);
  if (process.env.LONG) await Promise.all([scenes("attack", ...work), allAlert(driver, work)]);
  await driver.end();
});

test("another account can't hide an attack in a shared folder", needsRoot, async (t) => {
  const { home, documents, driver } = await startAmongScenes(t);
  const shared = foldersIn(join(documents, "attacks"));
  chmodSync(home, 0o755);
  for (const folder of shared) chmodSync(folder, 0o777);
  const account = ["--reuid=2002", "--regid=2002", "--clear-groups"];
  const crowd = spawn("setpriv", [...account, "/usr/bin/python3", script, "crowd", ...shared], { detached: true });
  try {
    await until("the folders are crowded", () => shared.every((folder) => readdirSync(folder).length > 100));
    await Promise.all([scenes("play", documents), allAlert(driver, shared)]);
  } finally {
    process.kill(-crowd.pid);
  }
  await driver.end();
});
