// What people tell the monitors, through the whole core.
import assert from "node:assert/strict";
import { test } from "node:test";
import { Driver, privateHome } from "./driver.mjs";

test("trusted drives and allowed apps outlive a restart, and the change after it", async (t) => {
  const home = privateHome(t);
  for (const name of ["First", "Second"]) {
    const driver = await Driver.start(home);
    assert.equal((await driver.call("add_usb_trusted_drive", { label: name })).ok, null);
    assert.equal((await driver.call("add_webcam_whitelist", { process: name })).ok, null);
    await driver.end();
  }
  const driver = await Driver.start(home);
  assert.deepEqual((await driver.call("get_usb_trusted_drives")).ok, ["First", "Second"]);
  assert.deepEqual((await driver.call("get_webcam_whitelist")).ok.slice(19), ["first", "second"]);
  await driver.call("remove_usb_trusted_drive", { label: "First" });
  await driver.call("remove_usb_trusted_drive", { label: "unknown" });
  await driver.call("remove_webcam_whitelist", { process: "FIRST" });
  assert.deepEqual((await driver.call("get_usb_trusted_drives")).ok, ["Second"]);
  assert.deepEqual((await driver.call("get_webcam_whitelist")).ok.slice(19), ["second"]);
  await driver.end();
});

test("the folders that the ransomware shield protects", async (t) => {
  const home = privateHome(t);
  const driver = await Driver.start(home);
  const usual = ["Documents", "Pictures", "Desktop", "Videos", "Music"].map((name) => `${home}/${name}`);
  assert.deepEqual((await driver.call("get_protected_dirs")).ok, usual);
  for (const dir of [`${home}/papers`, `${home}/papers/`, usual[0]]) {
    assert.equal((await driver.call("add_protected_dir", { dir })).ok, null);
  }
  assert.deepEqual((await driver.call("get_protected_dirs")).ok, [...usual, `${home}/papers`]);
  assert.equal((await driver.call("remove_protected_dir", { dir: usual[0] })).ok, null);
  assert.deepEqual((await driver.call("get_protected_dirs")).ok, [...usual.slice(1), `${home}/papers`]);
  await driver.end();
});

test("the camera guard and the process monitor are not for this system", async (t) => {
  const driver = await Driver.start(privateHome(t));
  assert.equal((await driver.call("get_webcam_guard_status")).ok, false);
  assert.deepEqual((await driver.call("get_webcam_events")).ok, []);
  assert.equal((await driver.call("get_process_monitor_status")).ok, false);
  await driver.end();
});
