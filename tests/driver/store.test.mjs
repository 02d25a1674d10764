import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { closeSync, cpSync, openSync, readFileSync, readdirSync, rmSync, statSync, truncateSync, writeSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { noCloud } from "../cloud/service.mjs";
import { eicar, putFile } from "../files.mjs";
import { randomNumbers } from "../random.mjs";
import { until } from "../until.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";

function overwrite(path, at, bytes) {
  const file = openSync(path, "r+");
  writeSync(file, bytes, 0, bytes.length, at);
  closeSync(file);
}

// By hand it runs longer, and otherwise: ROUNDS=300 SEED=7
test("whatever is damaged in the store, protection starts, and all that is in quarantine comes back", async (t) => {
  const home = privateHome(t);
  const data = dataFolder(home);
  const seed = Number(process.env.SEED ?? 1);
  const random = randomNumbers(seed);
  const files = Array.from({ length: 8 }, (_, i) => putFile(home, `Downloads/${i}.com`, eicar));
  let driver = await Driver.start(home, noCloud);
  await driver.result("start_scan", { scanType: "quick" });
  const quarantined = async () => (await driver.result("get_quarantine_items")).map((item) => item.original_path).sort();
  const allAreIn = () => until("all are listed", async () => (await quarantined()).join() === files.join());
  await until("the scan ends", async () => (await driver.result("get_scan_progress")).status === "completed");
  await allAreIn();
  await driver.kill(); // so that the last changes still stand beside the file
  const kept = join(home, "kept");
  cpSync(data, kept, { recursive: true, filter: (path) => !path.endsWith(".socket") });

  for (let round = 0; round < Number(process.env.ROUNDS ?? 8); round++) {
    const where = `seed ${seed}, round ${round}`;
    rmSync(data, { recursive: true });
    cpSync(kept, data, { recursive: true });
    if (random(4)) {
      driver = await Driver.start(home, noCloud);
      await driver.end();
    }
    const store = join(data, "quelvane.db");
    const pages = statSync(store).size / 4096;
    for (let left = random(3) ? 1 : 1 + random(pages); left > 0; left--) {
      const bytes = Buffer.from(Array.from({ length: random(2) ? 4096 : 100 }, () => random(256)));
      overwrite(store, 4096 * (random(4) ? random(pages) : 0), bytes);
    }
    if (random(3) === 0) {
      driver = new Driver(home, noCloud);
      await wait(random(150));
      await driver.kill();
    }

    driver = new Driver(home, noCloud);
    assert.deepEqual(await driver.started(), { ready: true }, where);
    assert.equal((await driver.result("get_protection_status")).real_time_protection, true, where);
    await allAreIn();
    const arrived = putFile(home, "Downloads/new.com", eicar);
    await until("it is caught", async () => (await quarantined()).includes(arrived));
    const item = (await driver.result("get_quarantine_items")).find((item) => item.original_path === files[0]);
    await driver.result("restore_quarantine_item", { itemId: item.id });
    assert.equal(readFileSync(files[0], "utf8"), eicar, where);
    await driver.kill();
    rmSync(files[0]);
  }
});

test("a second program is kept off the store, also where the lock on its folder was deleted", async (t) => {
  const home = privateHome(t);
  await (await Driver.start(home, noCloud)).kill(); // the next start is not kept off
  const first = await Driver.start(home, noCloud);
  rmSync(join(dataFolder(home), "instance.lock"));
  const second = new Driver(home, noCloud);
  let answer;
  second.started().then((line) => (answer = line));
  for (let i = 0; !answer; i++) await first.result("set_setting", { key: `${i % 3000}`, value: "x".repeat((i * 31) % 9000) });
  assert.match(answer.failed, /another program uses it/);
  await first.end();
  const check = [join(dataFolder(home), "quelvane.db"), "PRAGMA integrity_check"];
  assert.equal(execFileSync("sqlite3", check, { encoding: "utf8" }), "ok\n");
});

test("no damaged file of ours keeps protection from starting", async (t) => {
  const home = privateHome(t);
  putFile(home, "Downloads/a.com", eicar);
  let driver = await Driver.start(home, noCloud);
  await driver.result("start_scan", { scanType: "quick" });
  await until("it is caught", async () => (await driver.result("get_quarantine_items")).length === 1);
  await driver.end();
  for (const entry of readdirSync(dataFolder(home), { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const path = join(entry.path, entry.name);
    for (const left of [statSync(path).size, 0]) {
      truncateSync(path, left);
      overwrite(path, 0, Buffer.alloc(Math.min(left, 5000), 0xff));
      driver = new Driver(home, noCloud);
      assert.deepEqual(await driver.started(), { ready: true }, path);
      assert.equal((await driver.result("get_protection_status")).real_time_protection, true, path);
      await driver.end();
    }
  }
});
