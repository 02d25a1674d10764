import assert from "node:assert/strict";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { ProtectionService } from "../protection_service/service.mjs";
import { Window, installBrowser } from "./window.mjs";

test("people set, change and turn off the uninstall password, and forget it with a new sign-in", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const service = await ProtectionService.start();
  t.after(() => service.close());
  service.accountOf = (token) => String(cloud.sessions.get(token)?.id);
  const home = privateHome(t);
  installBrowser(home);
  const window = await Window.open(t, home, { ...cloud.environment, ...service.environment });
  await window.splashIsGone();
  await window.click("//button[.='Sign In']");
  await window.shows("Anna");

  await window.click("//a[.='Settings']");
  await window.click("//button[.='Set a password']");
  await window.type("New password", "correct horse");
  await window.type("New password again", "correct horse");
  service.trouble = "wants-admin";
  await window.click("//button[.='Save']");
  await window.shows("The uninstall password is on.");
  service.trouble = undefined;
  assert.equal(service.lock.account, "7");

  await window.click("//button[.='Change']");
  await window.type("Current password", "wrong horse");
  await window.type("New password", "battery staple");
  await window.type("New password again", "battery staple");
  await window.click("//button[.='Save']");
  await window.shows("That is not the current password.");
  await window.click("//button[.='Cancel']");

  await window.click("//button[.='Turn off']");
  await window.type("Current password", "correct horse");
  await window.click("//form//button[.='Turn off']");
  await window.shows("The uninstall password is off.");

  await window.click("//button[.='Set a password']");
  await window.type("New password", "battery staple");
  await window.type("New password again", "battery staple");
  await window.click("//button[.='Save']");
  await window.click("//button[.='Forgot it?']");
  await window.click("//button[.='Sign in and turn it off']");
  await window.shows("The uninstall password is off.");
  assert.equal(service.lock, undefined);
  assert.doesNotMatch(JSON.stringify(service.asked), /horse|staple/);
});
