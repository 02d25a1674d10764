// What hangs on the protection service alone: the cut-off by the company, and web protection.
import assert from "node:assert/strict";
import test from "node:test";
import { ProtectionService } from "../protection_service/service.mjs";
import { Driver, privateHome } from "./driver.mjs";

const start = (t, environment = {}) => Driver.start(privateHome(t), environment);

test("without the service nothing is cut off, and each command says what is missing", async (t) => {
  const driver = await start(t);
  assert.deepEqual((await driver.call("network_cutoff_status")).ok, { on: false });
  assert.deepEqual((await driver.call("web_protection_status")).ok, { available: false, status: null, goes_past: [] });
  const missing = /^Web Protection needs Quelvane's background service/;
  for (const [command, args, error] of [
    ["release_network_cutoff", { code: "x".repeat(64) }, /^Quelvane's background service is not running, so the code/],
    ["release_network_cutoff", { code: "x".repeat(65) }, /^That is not a release code\./],
    ["allow_web_site", { host: "x".repeat(253), allow: true }, missing],
    ["allow_web_site", { host: "x".repeat(254), allow: true }, /^That is not a website's name\.$/],
    ["set_web_protection", { on: true }, missing],
    ["check_web_protection", {}, missing],
    ["forget_stopped_sites", {}, missing],
  ]) {
    assert.match((await driver.call(command, args)).error, error, command);
  }
});

test("a computer stays cut off while the service is silent, until it says something else", async (t) => {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const home = privateHome(t);
  let driver = await Driver.start(home, service.environment);
  const isCutOff = async () => (await driver.call("network_cutoff_status")).ok.on;

  assert.equal(await isCutOff(), false);
  service.cutOff();
  assert.equal(await isCutOff(), true);
  service.trouble = "away";
  assert.equal(await isCutOff(), true);
  // A change that fails has the program look again: it now protects by itself.
  await driver.call("toggle_protection_module", { moduleId: "usb-guard", enabled: false });
  assert.equal((await driver.call("get_protection_status")).ok.runs_in_app, true);
  assert.equal(await isCutOff(), true);
  await driver.end();
  driver = await Driver.start(home, service.environment);
  assert.equal(await isCutOff(), true, "the program started anew, and the service is still silent");

  // Its code is checked as soon as somebody is there to do it.
  const release = () => driver.call("release_network_cutoff", { code: service.releaseCode });
  assert.match((await release()).error, /^Quelvane's background service is not running, so the code/);
  service.trouble = undefined;
  assert.equal((await release()).ok, "Network given back.");
  assert.equal(await isCutOff(), false);
});

test("a release code goes to the service as it was typed", async (t) => {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const driver = await start(t, service.environment);
  service.cutOff();
  const release = (code) => driver.call("release_network_cutoff", { code });
  assert.equal((await release("AAAA-AAAA-AAAA")).error, "That code is not right.");
  assert.equal((await release("b3zn 6yhf-2glc")).ok, "Network given back.");
  assert.equal(service.askedFor("network_cutoff_release").at(-1).code, "b3zn 6yhf-2glc");
  assert.deepEqual((await driver.call("network_cutoff_status")).ok, { on: false });
});

test("web protection is the service's, and its sites keep their names", async (t) => {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const driver = await start(t, service.environment);
  assert.equal((await driver.call("set_web_protection", { on: true })).ok.mode, "on");
  await driver.call("allow_web_site", { host: " Acme.example.org", allow: true });
  assert.equal((await driver.call("check_web_protection")).ok, "offline");
  await driver.call("forget_stopped_sites");
  const { available, status } = (await driver.call("web_protection_status")).ok;
  assert.equal(available, true);
  assert.deepEqual(status.allowed_here, [" Acme.example.org"]);
  assert.equal(status.stopped.total, 0);
});
