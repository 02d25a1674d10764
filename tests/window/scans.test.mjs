import assert from "node:assert/strict";
import { chmodSync, existsSync, readFileSync, statSync, truncateSync, utimesSync } from "node:fs";
import test from "node:test";
import { noCloud } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { eicar, putFile, suspiciousScript } from "../files.mjs";
import { Window, until } from "./window.mjs";

const suspicious = (name) => `rem ${name}\r\n${suspiciousScript}`;

const inFrame = (page) => `//nav//a[contains(., '${page}')]`;
const button = (label) => `//button[.='${label}']`;
const answer = (label) => `//*[@role='alertdialog']//button[.='${label}']`;
const record = (file) => `//*[contains(@class, 'record')][.//*[@title='${file}']]`;

test("people scan, decide and get a file back whole, and the next scan leaves alone what is settled", async (t) => {
  const home = privateHome(t);
  const file = (path, content) => putFile(home, path, content);
  const window = await Window.open(t, home, noCloud);
  await window.splashIsGone();

  // It would take the files before the scan sees them.
  await window.click(inFrame("Protection"));
  await window.click("//input[@aria-label='Real-Time Protection']");
  await window.click(answer("Turn off"));
  await window.shows("Real-Time Protection is off.");
  const virus = file("Downloads/new/things/eicar.com", eicar);
  chmodSync(virus, 0o640);
  utimesSync(virus, 1_600_000_000.25, 1_600_000_000.25);
  file("Downloads/safe.bat", suspicious("safe"));
  file("Downloads/tools/tool.bat", suspicious("tool"));
  // Enough work to see the progress, and next to nothing on the disk.
  for (let i = 0; i < 80; i++) truncateSync(file(`Documents/large/${i}.sh`, ""), 90_000_000);

  const scan = async () => {
    await window.click("//button[@aria-label='Start (Quick Scan)']");
    const seen = new Set();
    const hasEnded = async () => {
      const percent = await window.run(() => document.querySelector(".percent")?.textContent);
      if (percent) seen.add(percent);
      return !percent && window.run(() => document.querySelector("h1").textContent !== "Scan");
    };
    await until("the scan has ended", hasEnded, 900); // it lets everything else on a busy computer go first
    return seen;
  };
  await window.click(inFrame("Scan"));
  assert.ok((await scan()).size > 1, "the progress moves");
  await window.shows("2 files wait for your decision");
  assert.equal(existsSync(virus), false);

  await window.click(record("safe.bat") + button("Not a threat"));
  await window.shows("1 file waits for your decision");
  await window.click(record("tool.bat") + "//button[@aria-haspopup]");
  await window.click(button("Exclude its folder"));
  await window.click(answer("Exclude"));
  await window.shows("Nothing waits for your decision");

  await window.click(inFrame("Quarantine"));
  await window.click(button("Restore"));
  await window.click(answer("Restore"));
  await window.shows("Nothing is in quarantine");
  await window.shows(`eicar.com is back in ${home}/Downloads/new/things.`);
  await until("the file is back", () => existsSync(virus)); // the list tells it ahead
  assert.equal(readFileSync(virus, "utf8"), eicar);
  assert.deepEqual([statSync(virus).mode & 0o777, statSync(virus).mtimeMs], [0o640, 1_600_000_000_250]);

  await window.click(inFrame("Scan"));
  await window.click(button("New scan"));
  await scan();
  await window.shows("No threats found");
  assert.ok(existsSync(virus));
});
