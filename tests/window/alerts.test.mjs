// What reaches a person without being looked for, and where a click leads.
import assert from "node:assert/strict";
import { spawn, spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { CloudService, noCloud } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { eicar, putFile } from "../files.mjs";
import { Window, installBrowser, until } from "./window.mjs";


test("a harmful file is told once, and a click on the notice opens its page", async (t) => {
  const home = privateHome(t);
  mkdirSync(join(home, "Downloads"));
  const desktop = spawn("/usr/bin/python3", [new URL("desktop_services.py", import.meta.url).pathname]);
  t.after(() => desktop.kill());
  let seen = "";
  desktop.stdout.on("data", (lines) => (seen += lines));
  const notices = () => seen.split("\n").filter((line) => line.startsWith('{"notification"')).map(JSON.parse);
  const window = await Window.open(t, home, noCloud);
  await window.shows("Protection is on");
  await until("the tray has the icon", () => seen.includes("icon"));

  const body = async (number) => {
    const notice = await until("there is a notice", () => notices()[number - 1]);
    return notice.notification.body;
  };
  writeFileSync(join(home, "Downloads/letter.com"), eicar);
  assert.equal(await body(1), "letter.com is a dangerous file. Quelvane moved it to quarantine.");
  desktop.stdin.write("open 1\n");
  await until("its page is open", async () => (await window.path()).startsWith("/threat/"));
  await window.shows("letter.com");

  await window.call("plugin:window|close", { label: "main" });
  const visibility = () => window.run(() => document.visibilityState);
  await until("the window is hidden", async () => (await visibility()) === "hidden");
  writeFileSync(join(home, "Downloads/cod\u202Eexe.doc"), eicar);
  assert.match(await body(2), /^cod‹U\+202E›exe\.doc is a dangerous file\./);
  desktop.stdin.write("open 2\n");
  await until("the window is back", async () => (await visibility()) === "visible");
  await window.shows("cod‹U+202E›exe.doc");
  assert.equal(notices().length, 2);
});

test("an attack is told before the note that it leaves, until somebody says that all is well", async (t) => {
  const home = privateHome(t);
  const letter = (at, content) => putFile(home, `Documents/letter ${at}.txt`, content);
  for (let at = 0; at < 25; at++) letter(at, "Dear Anna, ".repeat(500));
  const window = await Window.open(t, home, noCloud);
  await window.shows("Protection is on");
  await window.splashIsGone();
  const heading = (text) =>
    until(`"${text}" leads`, async () => (await window.run(() => document.querySelector("h1").textContent)) === text);

  const note = "All your files have been encrypted. To decrypt them, buy the decryption key: send 0.5 bitcoin.";
  putFile(home, "Documents/READ ME.txt", note);
  await heading("1 file waits for your decision");
  for (let at = 0; at < 25; at++) letter(at, randomBytes(5000));
  await heading("Something may be locking your files");
  await window.shows("1 file waits for your decision");
  await window.click("//a[.='Show the alert']");
  await heading("Something may be locking your files");
  await window.shows("If all is well, mark the alert reviewed.");
  await window.click("//button[.='Mark reviewed']");
  await heading("Quarantine");
  await window.click("//a[.='Dashboard']");
  await heading("1 file waits for your decision");
});

test("the privacy page follows who is signed in, and what the service says stays there", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const home = privateHome(t);
  installBrowser(home);
  const window = await Window.open(t, home, cloud.environment);
  await window.splashIsGone();
  await window.click("//a[.='Privacy']");
  await window.shows("Sign in to have Quelvane watch your email address for data breaches.");
  await window.click("//main//button[.='Sign in']");
  await window.shows("Found in 3 known data breaches");
  await window.shows("Watching anna@example.org, your account's email");
  const [checkIn] = await until("the computer has checked in", () => {
    const all = cloud.askedFor("/api/v1/desktop/check-in");
    return all.length > 0 && all;
  });
  assert.deepEqual(Object.keys(checkIn.body), ["device_name", "os_name", "os_version", "app_version"]);

  const path = "POST /api/v1/desktop/breaches/check";
  const data = { ...cloud.breachWatch, email: "anna@example.org" };
  const message = "The service's own sentence.";
  const answers = [
    [{ status: 202, json: { data, message } }, message],
    [{ status: 202, json: { data: { ...data, state: "waiting" } } }, "Asked. The check runs within the hour;"],
    [{ status: 500, text: "" }, "Quelvane's server did not answer as expected. Try again in a few minutes. Reference QV-"],
    [{ status: 200, json: { data: { state: "checked", breaches: "of Anna Secretname" } } }, "did not answer as expected"],
    [{ status: 200, json: { data, message: "not shown" } }, "Found in 3 known"],
    [{ status: 429, json: { data: { ...data, can_check_now: false }, message } }, message],
  ];
  for (const [answer, shown] of answers) {
    cloud.answer(path, () => answer);
    await window.click("//button[.='Check now']");
    await window.shows(shown);
    await until("the answer is there", async () => !(await window.text()).includes("Checking…"));
    assert.ok(!(await window.text()).includes("not shown"));
  }
  assert.equal(spawnSync("grep", ["-raF", "Secretname", home]).status, 1, "nothing of the answer was written down");

  await window.click("//header//button[.='Anna']");
  await window.click("//button[.='Sign Out']");
  await window.shows("Sign in to have Quelvane watch");
  assert.ok(!(await window.text()).includes("Harbour Books"));
  await window.click("//main//button[.='Sign in']");
  await window.shows("Found in 3 known data breaches");
  cloud.answer(path, () => ({ status: 401, text: "" }));
  await window.click("//button[.='Check now']");
  await window.shows("Sign in to have Quelvane watch");
});
