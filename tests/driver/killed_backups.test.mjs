// Programs save files all the time, while earlier versions of these come back and Quelvane is killed at random moments. Now
// and then its list of versions is damaged, too. For a longer run:
//   ROUNDS=300 SEED=7 node --test tests/driver/killed_backups.test.mjs
import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { isWhole, textOf } from "../files.mjs";
import { randomNumbers } from "../random.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";

const rounds = Number(process.env.ROUNDS ?? 15);
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
const mostVersions = 5;

const lineOf = (text) => text.slice(0, text.indexOf("\n") + 1);
const namesIn = (folder) => (existsSync(folder) ? readdirSync(folder, { recursive: true }) : []);

test(`no listed version gets lost, and each file stays whole (SEED=${seed})`, async (t) => {
  const random = randomNumbers(seed);
  const home = privateHome(t);
  const folder = join(home, "Documents");
  mkdirSync(folder);
  const files = ["often.txt", "seldom.txt"].map((name) => join(folder, name));
  let saves = 0;
  const save = (file) => {
    writeFileSync(`${file}~`, textOf(++saves));
    renameSync(`${file}~`, file);
  };
  files.forEach(save);
  const often = setInterval(save, 10, files[0]);
  t.after(() => clearInterval(often));

  const copies = join(dataFolder(home), "ransomware_backups");
  let known = [];
  for (let round = 0; round <= rounds; round++) {
    const driver = await Driver.start(home);
    const listed = (await driver.result("list_backups")).map(({ original_path, version, backup_path }) => {
      const content = readFileSync(backup_path, "utf8");
      assert.ok(isWhole(content), `v${version} of ${original_path} is whole`);
      return { file: original_path, version, line: lineOf(content) };
    });
    for (const { file, version, line } of known) {
      const now = listed.filter((each) => each.file === file);
      const same = now.find((each) => each.version === version);
      if (same) assert.equal(same.line, line);
      else assert.ok(now.length >= mostVersions, `v${version} of ${file} is lost in round ${round}`);
    }
    for (const file of files) assert.ok(isWhole(readFileSync(file, "utf8")), `${file} is whole`);
    const left = [...namesIn(folder), ...namesIn(copies)].filter((name) => /[.](restoring|new)$/.test(name));
    assert.deepEqual(left, []);
    assert.equal(namesIn(copies).filter((name) => /[/]v[0-9]/.test(name)).length, listed.length, "each copy is listed");

    save(files[1]);
    known = listed;
    for (const file of files) {
      driver.send({ id: `keep ${file}`, command: "backup_file", args: { path: file } });
      const versions = known.filter((each) => each.file === file);
      const chosen = versions[random(versions.length)];
      if (!chosen) continue;
      driver.send({ id: `restore ${file}`, command: "restore_backup", args: { originalPath: file, version: chosen.version } });
    }
    await sleep(random(150));
    await driver.kill();
    if (known.length > 0 && random(5) === 0) writeFileSync(join(copies, "backup_index.json"), "");
  }
});
