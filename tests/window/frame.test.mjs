import assert from "node:assert/strict";
import { spawn, spawnSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import test from "node:test";
import { dataFolder, privateHome } from "../driver/driver.mjs";
import { Window, environmentOf, program, until } from "./window.mjs";

test("the splash gives way to the frame, and the theme survives a restart", async (t) => {
  const home = privateHome(t);
  const first = await Window.open(t, home);
  await first.shows("Dashboard");
  await first.splashIsGone();
  assert.equal(await first.run(() => document.documentElement.className), "dark");
  await first.click("//a[.='Settings']");
  await first.click("//label[.='Light']");
  await until("the theme is stored", async () => (await first.call("get_settings")).theme === "light");
  await first.close();

  const second = await Window.open(t, home);
  await second.shows("Dashboard");
  assert.equal(await second.run(() => document.documentElement.className), "light");
});

test("closing hides the window, and a second launch brings it back on its page", async (t) => {
  const home = privateHome(t);
  const desktop = spawn("/usr/bin/python3", [new URL("desktop_services.py", import.meta.url).pathname]);
  t.after(() => desktop.kill());
  let seen = "";
  desktop.stdout.on("data", (lines) => (seen += lines));
  const window = await Window.open(t, home);
  await window.shows("Dashboard");
  await until("the tray has the icon", () => seen.includes("icon"));

  const visibility = () => window.run(() => document.visibilityState);
  await window.call("plugin:window|close", { label: "main" });
  await until("the window is hidden", async () => (await visibility()) === "hidden");
  const launch = (...args) => spawnSync(program, args, { env: environmentOf(home), timeout: 120_000 }).status;
  assert.equal(launch("--minimized"), 0);
  assert.equal(await visibility(), "hidden", "a start at login disturbs nobody");
  assert.equal(launch("quelvane.desktop:open/scan"), 0);
  await until("the window is back", async () => (await visibility()) === "visible");
  await until("it is on its page", async () => (await window.path()) === "/scan");
  assert.equal(await window.call("take_pending_page"), null);

  await window.call("plugin:window|close", { label: "main" });
  await until("the window is hidden", async () => (await visibility()) === "hidden");
  desktop.stdin.write("choose Quit\n");
  const tell = (program, ...args) => spawnSync(program, args, { encoding: "utf8" }).stdout;
  const question = await until("it asks", () =>
    tell("xwininfo", "-root", "-tree").match(/0x\w+(?= "Quelvane")/g).find((id) => /DIALOG/.test(tell("xprop", "-id", id))),
  );
  desktop.stdin.write("click\n");
  await until("the icon brought it back", async () => (await visibility()) === "visible");
  await until("the question is the window's", () => /TRANSIENT_FOR.*0x/.test(tell("xprop", "-id", question)));
});

test("the theme System is GNOME's before the portal answers, and follows it", async (t) => {
  const home = privateHome(t);
  const settings = join(home, ".config/glib-2.0/settings");
  mkdirSync(settings, { recursive: true });
  writeFileSync(join(settings, "keyfile"), "[org/gnome/desktop/interface]\ncolor-scheme='prefer-dark'\n");
  const window = await Window.open(t, home, { GSETTINGS_BACKEND: "keyfile" });
  await window.shows("Dashboard");
  await window.splashIsGone();
  const isShown = (theme) =>
    until(`the page is ${theme}`, () => window.run((theme) => document.documentElement.className === theme, theme));
  await window.click("//a[.='Settings']");
  await window.click("//label[.='Light']");
  await isShown("light");
  await window.click("//label[.='System']");
  await isShown("dark");

  const desktop = spawn("/usr/bin/python3", [new URL("desktop_services.py", import.meta.url).pathname]);
  t.after(() => desktop.kill());
  desktop.stdin.write("prefer light\n");
  await isShown("light");
  desktop.stdin.write("prefer dark\n");
  await isShown("dark");
});

test("a start that fails shows its reason and a way out", async (t) => {
  const home = privateHome(t);
  mkdirSync(dirname(dataFolder(home)), { recursive: true });
  writeFileSync(dataFolder(home), "");
  const window = await Window.open(t, home);
  await window.shows("Quelvane could not start: Failed to init database");
  const buttons = await window.run(() => [...document.querySelectorAll("button")].map((each) => each.textContent));
  assert.deepEqual(buttons, ["Try again", "Close"]);
});

test("script errors become one report with their count", async (t) => {
  const home = privateHome(t);
  const window = await Window.open(t, home);
  await window.shows("Dashboard");
  await window.run(() => {
    for (let i = 0; i < 100; i++) setTimeout(() => { throw new Error("a fault of the page"); });
  });
  const problems = await until("the report is stored", () => {
    const { problems } = JSON.parse(readFileSync(join(dataFolder(home), "error-reports.json")));
    return problems.length > 0 && problems;
  });
  assert.equal(problems.length, 1);
  assert.equal(problems[0].kind, "script");
  assert.match(problems[0].message, /a fault of the page/);
  assert.equal(problems[0].count, 100);
  assert.equal(problems[0].screen, "/");
});
