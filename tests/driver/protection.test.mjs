// Protection as a whole, in the real core after a plain start.
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { noCloud } from "../cloud/service.mjs";
import { eicar, putFile } from "../files.mjs";
import { until } from "../until.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";

class Computer {
  constructor(t) {
    this.home = privateHome(t);
    mkdirSync(join(this.home, "Downloads"));
  }

  async start() {
    this.driver = await Driver.start(this.home, noCloud);
  }

  async restart() {
    assert.equal(await this.driver.end(), 0);
    await this.start();
  }

  /** A command that must succeed. */
  call(command, args) {
    return this.driver.result(command, args);
  }

  status = () => this.call("get_protection_status");
  toggle = (moduleId, enabled) => this.call("toggle_protection_module", { moduleId, enabled });

  /** Arrives in Downloads, in a folder made a moment before. */
  arrive(name, content = eicar) {
    return putFile(this.home, join("Downloads", name), content);
  }

  async isCaught(file) {
    await until(`${file} is gone`, () => !existsSync(file));
    const items = await this.call("get_quarantine_items");
    assert.ok(items.some((item) => item.original_path === file));
  }

  becomes(verdict) {
    return until(`the status is ${verdict}`, async () => (await this.status()).overall_status === verdict);
  }
}

test("a harmful file that arrives is caught, while the switch is on, also after a restart", async (t) => {
  const computer = new Computer(t);
  await computer.start();
  await computer.isCaught(computer.arrive("new/first.com"));

  const off = await computer.call("toggle_real_time_protection", { enabled: false });
  assert.deepEqual([off.real_time_protection, off.overall_status, off.security_score], [false, "partial", 66]);
  const left = computer.arrive("off/second.com");
  await wait(1000);
  assert.ok(existsSync(left));

  await computer.restart();
  assert.equal((await computer.status()).modules[0].status, "inactive");
  computer.arrive("off/third.com");
  await wait(1000);
  assert.ok(existsSync(left));

  const on = await computer.call("toggle_real_time_protection", { enabled: true });
  assert.deepEqual([on.real_time_protection, on.overall_status, on.security_score], [true, "protected", 100]);
  await computer.isCaught(computer.arrive("on/fourth.com"));
  await computer.restart();
  await computer.isCaught(computer.arrive("again/fifth.com"));
});

test("every way in which a computer can stand", async (t) => {
  const computer = new Computer(t);
  mkdirSync(dataFolder(computer.home), { recursive: true });
  const vault = join(dataFolder(computer.home), "quarantine_vault");
  writeFileSync(vault, "no folder: nothing can be moved into it");
  await computer.start();

  const { modules, ...status } = await computer.status();
  assert.deepEqual(
    modules.map((module) => module.status),
    ["active", "active", "active", "unavailable", "unavailable"],
  );
  assert.deepEqual([status.overall_status, status.runs_in_app, status.blocked_folders], ["protected", true, []]);
  assert.equal((await computer.toggle("usb-guard", false)).overall_status, "partial");
  assert.equal((await computer.toggle("realtime", false)).overall_status, "at-risk");
  assert.equal((await computer.toggle("ransomware", false)).overall_status, "disabled");
  for (const module of ["usb-guard", "realtime", "ransomware"]) await computer.toggle(module, true);

  // As on a full disk: nothing can be moved or written down, and that is told.
  const change = (statements) => computer.call("change_store", { statements });
  const full = "CREATE TRIGGER full BEFORE INSERT ON threat_log BEGIN SELECT RAISE(ABORT, 'full'); END";
  await change(full);
  const file = computer.arrive("stays.com");
  await computer.becomes("threats");
  assert.match((await computer.status()).modules[0].note, /stays\.com, which could not be noted: full/);
  await change("DROP TRIGGER full");
  await computer.becomes("threats");
  assert.equal((await computer.status()).unresolved_threats, 1);
  rmSync(file);
  await computer.becomes("attention");

  await change("ALTER TABLE threat_log RENAME TO hidden");
  assert.equal((await computer.status()).overall_status, "attention", "as the findings were read last");
  await change("ALTER TABLE hidden RENAME TO threat_log");
});

/** Whoever mounts another computer's folder this way has to answer for that computer, and nobody does. */
const silence = `exec 9<>/dev/fuse
mount -i -t fuse.sshfs -o fd=9,rootmode=40000,user_id=0,group_id=0 remote "$HOME/Documents"`;
const trial = `mount -t tmpfs none /tmp; HOME=/tmp; mkdir /tmp/Documents; ${silence}`;
const canMount = spawnSync("unshare", ["-Urm", "bash", "-ec", trial]).status === 0;

test("Documents on a computer that answers no more hold up nothing", { skip: !canMount && "no such mounts here" }, async (t) => {
  const home = privateHome(t);
  mkdirSync(join(home, "Documents"));
  const first = await Driver.start(home, noCloud);
  const found = join(home, "Documents/found.exe");
  const row = `'1', 'Test', '${found}', 'high', 'malware', '${new Date().toISOString()}', 'reported'`;
  const columns = "id, name, path, severity, threat_type, detected_at, action_taken";
  await first.result("change_store", { statements: `INSERT INTO threat_log (${columns}) VALUES (${row})` });
  assert.equal(await first.end(), 0);

  const driver = await Driver.start(home, noCloud, silence);
  const status = () => driver.result("get_protection_status");
  assert.equal((await status()).unresolved_threats, 1);
  await until("that is told", async () => (await status()).modules[0].note?.startsWith("Documents is not watched"));
  assert.equal((await driver.result("get_detection_history"))[0].still_there, true);

  assert.equal(await driver.result("recheck_findings"), 1);
  const ended = async () => (await driver.result("get_scan_progress")).status === "completed";
  await until("the check has ended", ended);
  assert.equal((await driver.result("get_scan_progress")).not_checked, 1);
  assert.equal((await driver.result("get_findings"))[0].state, "needs_action");
  assert.equal(await driver.end(), 0);
});
