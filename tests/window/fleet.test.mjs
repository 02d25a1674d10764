import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { PrivateKeyring } from "../driver/keyring.mjs";
import { Window } from "./window.mjs";

async function openSettings(test, home, environment) {
  const window = await Window.open(test, home, environment);
  await window.splashIsGone();
  await window.click("//nav//*[.='Settings']");
  return window;
}

test("a key makes this computer a member, from run to run, until its person leaves", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const home = privateHome(t);

  const first = await openSettings(t, home, cloud.environment);
  await first.type("Enrollment key", " harbour ");
  await first.click("//button[.='Join']");
  await first.shows("Managed by Harbour Lane");
  await first.shows("Last report just now");
  await first.close();
  const [{ token }] = cloud.computers;
  assert.equal(spawnSync("grep", ["-raF", token, home]).status, 1, "the token is nowhere to be read");

  const second = await openSettings(t, home, cloud.environment);
  await second.shows("Managed by Harbour Lane");
  await second.click("//section[@id='organisation']//button[.='Leave organisation']");
  await second.click("//button[.='Stop sharing and leave']");
  await second.shows("Enrollment key");
  assert.equal(cloud.computers[0].left, true);
});

test("without a keyring nobody joins, and the console hears nothing", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const keyring = await PrivateKeyring.start(t);
  await keyring.unlock();
  await keyring.lock();
  const window = await openSettings(t, privateHome(t), { ...cloud.environment, ...keyring.session });
  await window.type("Enrollment key", "harbour");
  await window.click("//button[.='Join']");
  await window.shows("The enrollment could not be saved on this computer: the Keychain refused: it is locked");
  assert.deepEqual(cloud.askedFor("/api/v1/desktop/fleet/enroll"), []);
});
