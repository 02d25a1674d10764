import assert from "node:assert/strict";
import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import test from "node:test";
import { Driver, apart, build, dataFolder, privateHome } from "./driver.mjs";

test("answers calls, and says exactly what is wrong with them", async (t) => {
  const driver = await Driver.start(privateHome(t));
  assert.equal((await driver.call("get_app_version")).ok, "0.4.16");
  assert.equal(
    (await driver.call("get_activity_log")).error,
    "invalid args `limit` for command `get_activity_log`: command get_activity_log missing required key limit",
  );
  assert.equal(
    (await driver.call("get_activity_log", { limit: -1 })).error,
    "invalid args `limit` for command `get_activity_log`: expected a whole number from 0 to 4294967295, found number -1",
  );
  assert.deepEqual((await driver.call("get_activity_log", { limit: 5 })).ok, []);
  assert.equal((await driver.call("plugin:notification|notify", { title: "Done" })).ok, null);
  assert.equal((await driver.call("plugin:window|set_size")).error, "Command plugin:window|set_size not allowed by ACL");
  assert.equal((await driver.call("no_such_command")).error, "Command no_such_command not found");
  assert.equal((await driver.call("set_setting", { key: "auth_token", value: "" })).error, "auth_token is not a setting the page can change");
  assert.match((await driver.call("delete_firewall_rule", { name: "ALL" })).error, /^This rule's name cannot be passed/);
  assert.match((await driver.call("delete_firewall_rule", { name: " all" })).error, /^Firewall rule management is only/);
  assert.equal(await driver.end(), 0);
});

test("a later launch says when the program that runs is another build", async (t) => {
  const home = privateHome(t);
  await Driver.start(home);
  const program = join(build, "bin/quelvane-driver");
  const id = Buffer.from(readFileSync(join(dataFolder(home), "instance.lock"), "latin1"), "hex");
  const bytes = readFileSync(program);
  bytes[bytes.indexOf(id)] ^= 1;
  const rebuilt = join(home, "quelvane-driver");
  writeFileSync(rebuilt, bytes, { mode: 0o755 });
  const launch = (file) => spawnSync(file, { env: { ...process.env, HOME: home }, encoding: "utf8" });
  assert.equal(launch(program).stderr, "");
  assert.match(launch(rebuilt).stderr, /^Another build of Quelvane is running already/);
});

test("brings an old store up to date once, and keeps what is in it", async (t) => {
  const home = privateHome(t);
  const store = join(dataFolder(home), "quelvane.db");
  mkdirSync(dirname(store), { recursive: true });
  execFileSync("sqlite3", [store], { input: readFileSync(new URL("old-store.sql", import.meta.url)) });

  const settings = [];
  for (let start = 0; start < 2; start++) {
    const driver = await Driver.start(home);
    assert.equal((await driver.call("get_gaming_mode")).ok, true);
    const stored = Object.entries((await driver.call("get_settings")).ok);
    settings.push(Object.fromEntries(stored.filter(([key]) => !key.startsWith("realtime_scanned_until"))));
    await driver.end();
  }
  assert.equal(settings[0].theme, "light");
  assert.equal("auth_token" in settings[0], false, "secrets stay inside");
  assert.deepEqual(settings[1], settings[0], "the second start changed nothing");
  const columns = execFileSync("sqlite3", [store, "SELECT group_concat(name) FROM pragma_table_info('scan_history')"]);
  assert.match(String(columns), /status,not_checked,unchanged,skipped_folders/);
});

test("gaming mode can be switched, and stays as it was at the next start", async (t) => {
  const home = privateHome(t);
  for (const enabled of [true, false]) {
    const driver = await Driver.start(home);
    assert.equal(await driver.result("get_gaming_mode"), !enabled);
    await driver.result("set_gaming_mode", { enabled });
    assert.equal(await driver.result("get_gaming_mode"), enabled);
    await driver.end();
  }
});

test("gaming mode stays as it was when the store can't keep it", async (t) => {
  const driver = await Driver.start(privateHome(t));
  const full = "BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END";
  await driver.result("change_store", { statements: `CREATE TRIGGER full BEFORE INSERT ON settings ${full}` });
  assert.match((await driver.call("set_gaming_mode", { enabled: true })).error, /disk is full/);
  assert.equal(await driver.result("get_gaming_mode"), false);
});

test("a hundred waiting commands hold nobody up, and end with the input", async (t) => {
  const driver = await Driver.start(privateHome(t));
  for (let i = 0; i < 100; i++) driver.send({ id: `wait ${i}`, command: "wait", args: { milliseconds: 600_000 } });
  assert.equal((await driver.call("get_install_source")).ok, "direct");
  assert.deepEqual((await driver.call("get_activity_log", { limit: 1 })).ok, []);
  assert.equal(await driver.end(), 0);
  assert.equal(existsSync(`/proc/${driver.pid}`), false);
});

test("answers every call once, also those that the end of input overtakes", async (t) => {
  const driver = new Driver(privateHome(t));
  const ids = Array.from({ length: 50 }, (_, id) => id);
  assert.equal(await driver.end(ids.map((id) => JSON.stringify({ id, command: "get_app_version" })).join("\n")), 0);
  const answered = driver.lines.filter((line) => "id" in line).map((line) => line.id);
  assert.deepEqual(answered.sort((a, b) => a - b), ids);
});

test("what is asked before the start has ended is answered after it", async (t) => {
  const driver = new Driver(privateHome(t));
  assert.equal(await driver.result("get_gaming_mode"), false);
});

test("a start that fails tells its reason", async (t) => {
  const home = privateHome(t);
  mkdirSync(dirname(dataFolder(home)), { recursive: true });
  writeFileSync(dataFolder(home), "");
  const driver = new Driver(home);
  const { failed } = await driver.started();
  assert.equal(failed, "Failed to init database: Configuration error: Failed to create app data dir: Not a directory (os error 20)");
  assert.deepEqual((await driver.call("startup_status")).ok, { ready: false, failed });
  assert.equal(
    (await driver.call("get_settings")).error,
    "state not managed for field `Database` on command `get_settings`",
  );
  assert.equal(await driver.end(), 0);
});

test("a damaged list of the quarantine leaves nobody without protection", async (t) => {
  const home = privateHome(t);
  await (await Driver.start(home)).end();
  const damage = "ALTER TABLE quarantine_items RENAME COLUMN original_path TO damaged";
  execFileSync("sqlite3", [join(dataFolder(home), "quelvane.db"), damage]);
  const driver = await Driver.start(home);
  assert.equal((await driver.result("get_protection_status")).real_time_protection, true);
  await driver.end();
});

test("starts where neither the log nor the terminal takes a word", (t) => {
  const home = privateHome(t);
  mkdirSync(join(home, ".local"));
  writeFileSync(join(home, ".local/state"), "");
  const env = { PATH: process.env.PATH, HOME: home, DBUS_SESSION_BUS_ADDRESS: "disabled:" };
  const run = spawnSync("sh", ["-c", `exec ${apart} ${join(build, "bin/quelvane-driver")} 2> /dev/full`], { env, input: "" });
  assert.equal(run.status, 0);
});
