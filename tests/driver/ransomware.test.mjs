// Ransomware at work beside people at work: only the first raises alerts. With LONG=1 also once everything had time to
// be looked at again, and when ransomware comes into the folders where somebody worked.
import assert from "node:assert/strict";
import { execFile } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { until } from "../until.mjs";
import { Driver, privateHome } from "./driver.mjs";

const longest = 35;
const scenes = (...what) => promisify(execFile)("python3", [fileURLToPath(new URL("file_scenes.py", import.meta.url)), ...what]);

test("ransomware raises alerts, and ordinary work doesn't", async (t) => {
  const home = privateHome(t);
  const documents = join(home, "Documents");
  const foldersOf = (kind) => readdirSync(join(documents, kind)).map((name) => join(documents, kind, name));
  await scenes("prepare", documents);
  const driver = await Driver.start(home);
  const withoutAlert = async (folders) => {
    const alerts = (await driver.result("get_threat_log")).map(({ path }) => `${path}/`);
    return folders.filter((folder) => !alerts.some((path) => path.startsWith(`${folder}/`)));
  };
  const allAlert = (folders) =>
    until("every attack raises an alert", async () => (await withoutAlert(folders)).length === 0, longest).catch(
      async ({ message }) => assert.fail(`${message}: none for ${await withoutAlert(folders)}`),
    );

  // These names are enough for an alert once the folders are watched.
  const first = join(documents, "first");
  mkdirSync(first);
  await until("the folders are watched", async () => {
    for (const name of ["a", "b", "c"]) writeFileSync(join(first, `${name}${Date.now()}.locked`), randomBytes(2000));
    await wait(500);
    return (await withoutAlert([first])).length === 0;
  });

  const played = scenes("play", documents);
  await Promise.all([played, allAlert(foldersOf("attacks"))]);
  await wait(process.env.LONG ? longest * 1000 : 3000);
  const work = foldersOf("work");
  assert.deepEqual(await withoutAlert(work), work);
  if (process.env.LONG) await Promise.all([scenes("attack", ...work), allAlert(work)]);
  await driver.end();
});
