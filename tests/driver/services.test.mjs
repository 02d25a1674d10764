// What the program does by itself once it runs.
import assert from "node:assert/strict";
import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { until } from "../until.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";

const startProgram = (t, environment) => Driver.start(privateHome(t), environment);

test("its own files are fingerprinted once for each build", async (t) => {
  const home = privateHome(t);
  const fingerprints = join(dataFolder(home), "integrity_baseline.json");
  const oneRun = async (work) => {
    const driver = await Driver.start(home);
    const result = await work(driver);
    await driver.end();
    return result;
  };
  const failed = async (driver) => {
    const { total, passed, failed, tampered } = (await driver.call("verify_integrity")).ok;
    assert.equal(total, 1);
    assert.equal(passed + failed, 1);
    if (failed) assert.equal(tampered, true);
    return failed;
  };
  assert.equal(await oneRun(failed), 0);

  const [[program, digest]] = Object.entries(JSON.parse(readFileSync(fingerprints)));
  assert.match(digest, /^[0-9a-f]{64}$/);
  for (const [key, value] of Object.entries({ version: "0.4.15", build: "00ff" })) {
    writeFileSync(fingerprints, JSON.stringify({ [program]: "0".repeat(64) }));
    assert.equal(await oneRun(failed), 1, "a restart hides no change");
    await oneRun((driver) => driver.call("set_setting", { key: `integrity_baseline_${key}`, value }));
    assert.equal(await oneRun(failed), 0, `another ${key} is no change`);
  }
});

test("an update by another account is no change of the program that runs, and any other is", async (t) => {
  const home = privateHome(t);
  const program = join(home, "quelvane");
  const driver = await Driver.start(home, {}, `cp "$0" "${program}"; exec "${program}"`);
  const original = readFileSync(program);
  const putIn = (content) => {
    writeFileSync(`${program}.new`, content, { mode: 0o755 });
    renameSync(`${program}.new`, program);
  };
  const status = async () => (await driver.call("verify_integrity")).ok.checks[0].status;
  assert.equal(await status(), "Ok");
  putIn(readFileSync("/bin/true"));
  assert.equal(await status(), "Ok", "another build");
  putIn(Buffer.concat([original, Buffer.from("more")]));
  assert.equal(await status(), "Modified");
  putIn("#!/bin/sh\n");
  assert.equal(await status(), "Modified");
  rmSync(program);
  assert.equal(await status(), "Missing");
});

test("the threat database's size is asked for soon after the start, and when somebody wants it", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const driver = await startProgram(t, cloud.environment);
  cloud.answer("GET /api/health", () => ({ json: { signatures: { signatures: 1_234_567, last_success_at: null } } }));
  assert.equal((await driver.call("update_definitions")).ok, "1,234,567 known threats");
  cloud.answer("GET /api/health", () => ({ json: { status: "ok" } }));
  assert.equal((await driver.call("update_definitions")).error, "The server did not report its threat database.");
  await until("the start has asked too", () => cloud.askedFor("/api/health").length >= 3);
});

test("a page can look at the scan schedule and change it", async (t) => {
  const driver = await startProgram(t);
  assert.equal((await driver.call("get_scan_schedule")).ok.saved, false);
  const config = { enabled: true, scan_type: "full", frequency: "monthly", time: "9:30", day_of_week: null };
  assert.equal((await driver.call("set_scan_schedule", { config })).ok, null);
  const { next_run, ...view } = (await driver.call("get_scan_schedule")).ok;
  assert.deepEqual(view, { ...config, saved: true, owed: false });
  assert.match(next_run, /^\d{4}-\d\d-01T09:30:00[+-]\d\d:\d\d$/);
  const { time, ...incomplete } = config;
  assert.match((await driver.call("set_scan_schedule", { config: incomplete })).error, /^invalid args `config` .*missing field `time`$/);
});
