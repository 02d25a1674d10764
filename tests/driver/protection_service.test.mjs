// Who carries the protection work: the service while it answers, otherwise the program.
import assert from "node:assert/strict";
import { execFile } from "node:child_process";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { promisify } from "node:util";
import { eicar } from "../files.mjs";
import { ProtectionService } from "../protection_service/service.mjs";
import { until } from "../until.mjs";
import { Driver, build, privateHome } from "./driver.mjs";

test("the status follows the service as it goes away and comes back", async (t) => {
  let driver;
  const home = privateHome(t);
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const start = async () => {
    driver = await Driver.start(home, service.environment);
  };
  const runsInApp = async () => (await driver.call("get_protection_status")).ok.runs_in_app;

  await start();
  assert.equal(await runsInApp(), false);
  service.membership.organization = "Acme";
  assert.equal((await driver.call("fleet_status")).ok.organization, "Acme");

  service.trouble = "away";
  const { error } = await driver.call("toggle_protection_module", { moduleId: "usb-guard", enabled: false });
  assert.match(error, /^The protection service did not answer: /);
  assert.equal(await runsInApp(), true);

  service.trouble = undefined;
  await driver.end();
  await start();
  assert.equal(await runsInApp(), false);
});

test("what the company may see goes to the service that holds the membership", async (t) => {
  const home = privateHome(t);
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const driver = await Driver.start(home, service.environment);

  assert.equal((await driver.call("fleet_enroll", { enrollmentKey: "7" })).ok.enrolled, true);
  assert.equal((await driver.call("fleet_share_programs", { share: true })).ok.programs_shared, true);
  assert.deepEqual(service.shared.programs, []);

  await driver.call("look_at_watchers");
  assert.equal(service.shared.watching, undefined, "nobody was told of it yet");
  for (const command of ["fleet_watching_told", "look_at_watchers"]) {
    await driver.call(command);
    await until("the service has the report", () => service.shared.watching);
    const { version, supported, watchers } = service.shared.watching;
    assert.deepEqual([version, supported, watchers], [1, false, []], "without Quelvane's own line");
    delete service.shared.watching;
  }
});

test("the service takes over the work and the person's records, and gives the work back when it hangs", async (t) => {
  let driver;
  const home = privateHome(t);
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const start = async (environment) => {
    driver = await Driver.start(home, environment);
  };
  mkdirSync(join(home, "Downloads"));
  const vanishes = async (name) => {
    const file = join(home, "Downloads", name);
    writeFileSync(file, eicar);
    await until(`${name} is gone`, () => !existsSync(file));
    return file;
  };

  await start({});
  const file = await vanishes("before.com");
  await until("it is in quarantine", async () => (await driver.call("get_quarantine_items")).ok.length === 1);
  await driver.end();

  // The program dies in the middle of the move, and starts over.
  const threats = service.records.threats;
  service.answer("import_threats", () => (driver.kill(), { done: true }));
  await start(service.environment);
  await until("the move has begun", () => service.askedFor("import_threats").length > 0);
  service.answer("import_threats", ({ rows }) => {
    for (const row of rows) threats.set(row.id, row);
    return { done: true };
  });
  await start(service.environment);
  await until("the records have moved", () => service.records.moved);
  assert.equal([...service.quarantine.values()][0].content.toString(), eicar);
  assert.deepEqual(
    [...threats.values()].map(({ path }) => path),
    [file],
  );
  assert.deepEqual(
    service.told.modules.map(({ id }) => id),
    ["ransomware", "webcam"],
  );

  service.trouble = "silent";
  await until("the program protects", async () => (await driver.call("get_protection_status")).ok.runs_in_app);
  await vanishes("after.com");
  const [after] = (await driver.call("get_quarantine_items")).ok;
  assert.equal(after.file_name, "after.com");
});

test("the switches in a terminal reach the service", async (t) => {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  service.answer("web_protection", ({ mode }) => ({ data: { mode } }));
  const program = join(build, "bin/quelvane-driver");
  const env = { ...process.env, ...service.environment };
  const { stdout } = await promisify(execFile)(program, ["--web-protection", "test"], { env });
  assert.deepEqual(JSON.parse(stdout), { mode: "test" });
});
