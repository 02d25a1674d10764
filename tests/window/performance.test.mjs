import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { privateHome } from "../driver/driver.mjs";
import { Window, until } from "./window.mjs";

test("what can't be done here says so in its place, and a quick fix is written down", async (t) => {
  const home = privateHome(t);
  const autostart = join(home, ".config/autostart");
  mkdirSync(autostart, { recursive: true });
  writeFileSync(join(autostart, "backup-agent.desktop"), "");
  const window = await Window.open(t, home);
  await window.shows("This computer");
  await window.run(() => dispatchEvent(new KeyboardEvent("keydown", { key: "7", ctrlKey: true })));

  await window.click("//input[@aria-label='backup-agent starts with this computer']");
  await window.shows("Startup programs can be changed on Windows only.");
  await window.shows("Settings → Start on Boot");

  await window.click("//button[.='Flush']");
  await window.shows("Flushing the DNS cache is for Windows only.");
  const log = await window.call("get_activity_log", { limit: 10 });
  assert.deepEqual(
    log.map(({ kind, done }) => [kind, done]),
    [["quick_fix.dns_cache", false]],
  );
});

test("ending a process shows why it was not ended, and leaves it running", async (t) => {
  // It uses more memory than most, so that it is among those that are listed.
  const large = spawn("/usr/bin/python3", [
    "-c",
    "import time; held = b'x' * 1_500_000_000; time.sleep(600)",
  ]);
  t.after(() => large.kill());
  const window = await Window.open(t, privateHome(t));
  await window.shows("This computer"); // the menu stands there before it hears a key
  await window.run(() => dispatchEvent(new KeyboardEvent("keydown", { key: "7", ctrlKey: true })));
  await until("it is listed", async () => {
    const { top_memory_processes } = await window.call("diagnose_slowness");
    return top_memory_processes.slice(0, 8).some(({ pid }) => pid === large.pid);
  });
  await window.click("//summary[contains(., 'Top Memory Consumers')]");
  await window.click(`//li[contains(., 'PID ${large.pid}')]//button[.='End']`);
  await window.click("//button[.='End now']");
  await window.shows("This computer did not let Quelvane end ");
  assert.equal(large.exitCode, null);
});

test("a button that rests while it works has the keyboard again afterwards", async (t) => {
  const window = await Window.open(t, privateHome(t));
  await window.shows("This computer"); // the menu stands there before it hears a key
  await window.press(["\uE009", "7"]);
  await window.shows("No junk files found");
  await until("it can be pressed", () =>
    window.run(() => {
      const refresh = document.querySelector("[aria-label='Refresh Junk File Cleaner']");
      refresh.focus();
      new MutationObserver(() => (refresh.title = "rested")).observe(refresh, {
        attributeFilter: ["disabled"],
      });
      return document.activeElement === refresh;
    }),
  );
  await window.press("\uE007");
  await until("it has the keyboard", () =>
    window.run(() => document.activeElement.matches("[title=rested]:enabled")),
  );
});
