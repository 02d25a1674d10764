import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { dataFolder, privateHome } from "../driver/driver.mjs";
import { Window, environmentOf, program } from "./window.mjs";

const removed = (id, removed_at, more = {}) => ({
  id,
  kind: "proxy",
  scope: "user",
  title: `The ${id} proxy`,
  detail: "127.0.0.1:8877",
  removed_at,
  changes: [{ change: "user_proxy", before: { flags: 3, server: "127.0.0.1:8877" }, after: { flags: 1 } }],
  ...more,
});

test("what was removed is listed newest first, and stays as it was when it can't be put back", async (t) => {
  const home = privateHome(t);
  const window = await Window.open(t, home);
  await window.shows("Dashboard");
  await window.splashIsGone();
  const file = join(dataFolder(home), "watching_removed.json");
  const records = JSON.stringify([
    removed("second", "2025-02-01T10:00:00+00:00"),
    removed("third", "2025-01-01T10:00:00+00:00"),
    removed("first", "2025-03-01T10:00:00+00:00", { watching: true }),
  ]);
  writeFileSync(file, records);

  const open = (page) =>
    spawnSync(program, [`quelvane.desktop:open/${page}`], { env: environmentOf(home), timeout: 120_000 }).status;
  assert.equal(open("watching"), 0);
  await window.shows("These are Windows' settings: this check is for Windows.");
  await window.shows("Removed from here (3)");
  const titles = () => window.run(() => [...document.querySelectorAll("main .name")].map((each) => each.textContent));
  assert.deepEqual(await titles(), ["The first proxy", "The second proxy", "The third proxy"]);
  await window.click("(//button[.='Undo'])[2]");
  await window.shows("Not put back: What's Watching puts things back on Windows only.");
  assert.equal(readFileSync(file, "utf8"), records);

  writeFileSync(file, "[{}]");
  await window.click("//a[.='Settings']");
  assert.equal(await window.run(() => document.querySelector("main").innerText.includes("Usage")), false);
  assert.equal(open("watching"), 0);
  await window.shows("These are Windows' settings: this check is for Windows.");
  assert.deepEqual(await titles(), []);

  // No menu names this page, and no request from outside leads there.
  await window.run(() => {
    history.pushState(null, "", "/usage");
    dispatchEvent(new PopStateEvent("popstate"));
  });
  await window.shows("Usage counts on Windows, for now.");
});
