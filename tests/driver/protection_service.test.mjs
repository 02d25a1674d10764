// Who carries the protection work: the service while it answers, otherwise the program.
import assert from "node:assert/strict";
import { execFile } from "node:child_process";
import { join } from "node:path";
import test from "node:test";
import { promisify } from "node:util";
import { ProtectionService } from "../protection_service/service.mjs";
import { Driver, build, privateHome } from "./driver.mjs";

test("the status follows the service as it goes away and comes back", async (t) => {
  let driver;
  t.after(() => driver.end()); // before its home is deleted
  const home = privateHome(t);
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const start = async () => {
    driver = new Driver(home, service.environment);
    assert.deepEqual(await driver.started(), { ready: true });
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

test("the switches in a terminal reach the service", async (t) => {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  service.answer("web_protection", ({ mode }) => ({ data: { mode } }));
  const program = join(build, "bin/quelvane-driver");
  const env = { ...process.env, ...service.environment };
  const { stdout } = await promisify(execFile)(program, ["--web-protection", "test"], { env });
  assert.deepEqual(JSON.parse(stdout), { mode: "test" });
});
