// How the window tells what protects the computer and what waits for a person.
import assert from "node:assert/strict";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { noCloud } from "../cloud/service.mjs";
import { dataFolder, privateHome } from "../driver/driver.mjs";
import { eicar } from "../files.mjs";
import { ProtectionService } from "../protection_service/service.mjs";
import { Window } from "./window.mjs";


test("header, sidebar and pages agree on how the computer stands, from protected to a threat and after it", async (t) => {
  const home = privateHome(t);
  mkdirSync(join(home, "Downloads"));
  mkdirSync(dataFolder(home), { recursive: true });
  writeFileSync(join(dataFolder(home), "quarantine_vault"), "no folder: nothing can be moved into it");
  const window = await Window.open(t, home, noCloud);
  const shows = async (...texts) => {
    for (const text of texts) await window.shows(text);
  };
  await shows("Protection is on", "Protected\n");
  await window.splashIsGone();

  await window.click("//a[.='Protection']");
  await shows("All 3 modules that work on this Mac are on.", "100/100");
  await window.click("//input[@aria-label='USB Guard']");
  await window.click("//button[.='Turn off']");
  await shows("USB Guard is off.", "66/100", "1 protection module off");
  await window.click("//a[.='Dashboard']");
  await shows("Protection is partly on", "Partial\n");
  await window.click("//button[.='Turn on USB Guard']");
  await shows("Protection is on");

  const file = join(home, "Downloads/stays.com");
  writeFileSync(file, eicar);
  await shows("1 file waits for your decision", "Threats found\n", "Malware.Known.Signature");
  await wait(3000); // it is tried again, and told no second time
  await window.click("//a[.='Protection']");
  await shows("1 file waits for your decision", "1 alert, last");
  assert.equal((await window.call("get_detection_history", { limit: 10 })).length, 1);

  rmSync(file);
  await shows("Full Scan advised", "70/100");
  await window.click("//a[.='Dashboard']");
  await shows("A Full Scan is advised", "Needs attention\n");
});

test("while the protection service answers, it carries the work", async (t) => {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const window = await Window.open(t, privateHome(t), service.environment);
  await window.shows("Protection is on");
  assert.equal((await window.call("get_protection_status")).runs_in_app, false);
});
