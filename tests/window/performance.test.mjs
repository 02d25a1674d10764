import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { privateHome } from "../driver/driver.mjs";
import { Window, until } from "./window.mjs";

test("what is for Windows stands folded and says so in its place, and a quick fix is written down", async (t) => {
  const home = privateHome(t);
  const autostart = join(home, ".config/autostart");
  mkdirSync(autostart, { recursive: true });
  writeFileSync(join(autostart, "backup-agent.desktop"), "");
  const window = await Window.open(t, home);
  await window.shows("This computer");
  await window.run(() => dispatchEvent(new KeyboardEvent("keydown", { key: "7", ctrlKey: true })));

  await window.shows("backup-agent");
  await window.shows("Settings → Start on Boot");
  assert.equal(await window.run(() => document.querySelectorAll("main .switch").length), 0);

  await window.click("//summary[contains(., 'are for Windows')]");
  await window.click("//button[.='Flush']");
  await window.shows("Flushing the DNS cache is for Windows only.");
  const log = await window.call("get_activity_log", { limit: 10 });
  assert.deepEqual(
    log.map(({ kind, done }) => [kind, done]),
    [["quick_fix.dns_cache", false]],
  );
});

test("a process that needs much is listed, and nothing here ends it", async (t) => {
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
  await window.shows(`PID ${large.pid}`);
  assert.ok(await window.run(() => ![...document.querySelectorAll("main button")].some((each) => each.textContent === "End")));
  const { top_memory_processes } = await window.call("diagnose_slowness");
  const { pid, name, started_at } = top_memory_processes.find((each) => each.pid === large.pid);
  const { status } = await window.call("end_process", { pid, name, startedAt: started_at });
  assert.equal(status, "refused");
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
