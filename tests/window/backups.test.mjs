// Files roll back, and this computer's set-up is checked, on the Protection page.
import assert from "node:assert/strict";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { noCloud } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { Window, until } from "./window.mjs";

const TAB = "\uE004";
const ENTER = "\uE007";

test("a file is backed up, changed, restored, and the restore undone", async (t) => {
  const home = privateHome(t);
  const file = join(home, "plan.txt");
  writeFileSync(file, "first");
  const window = await Window.open(t, home, noCloud);
  const holds = (content) => until(`the file holds "${content}"`, () => readFileSync(file, "utf8") === content);
  await window.shows("Protection is on");
  await window.splashIsGone();
  await window.click("//a[.='Protection']");

  await window.shows("No backups yet.");
  await window.type("File to back up", ` "${file}" `);
  await window.click("//button[.='Back up']");
  await window.shows("File backed up");
  await window.shows("Backed up plan.txt as v1.");

  writeFileSync(file, "second");
  await window.click("//button[.='Restore v1']");
  await window.click("//*[@role='alertdialog']//button[.='Restore v1']");
  await window.shows("What it held before is kept as v2: restore that to undo this.");
  await holds("first");
  // With the keyboard alone: the question takes the focus, beginning at "Leave it as it is".
  await window.click("//button[.='Restore v2']");
  await window.shows("Restore v2 of plan.txt?");
  await window.press(TAB, ENTER);
  await window.shows("What it held before was already kept as v1: restore that to undo this.");
  await holds("second");

  await window.shows("Checks passed");
  const { checks } = await window.call("check_vulnerabilities");
  assert.equal(checks.length, 12);
  for (const { description, status } of checks) if (status === "Warning") await window.shows(description);
});
