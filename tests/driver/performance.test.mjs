// How the computer does, as the pages hear of it.
import assert from "node:assert/strict";
import { mkdirSync, statfsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { Driver, privateHome } from "./driver.mjs";
import { onDrive } from "./mounts.mjs";

test("the figures of the computer agree with the system's and with each other", onDrive, async (t) => {
  const driver = await Driver.start(privateHome(t));
  const { ok: health } = await driver.call("get_system_health");
  const { blocks, bsize } = statfsSync("/");
  assert.equal(health.disk_total_bytes, blocks * bsize);
  const { ok: drives } = await driver.call("get_disk_drives");
  const root = drives.find(({ drive }) => drive === "/");
  assert.equal(root?.total_bytes, health.disk_total_bytes);

  const { ok: memory } = await driver.call("get_memory_info");
  const { ok: diagnosis } = await driver.call("diagnose_slowness");
  assert.equal(diagnosis.memory_total_bytes, memory.total_bytes);
  assert.equal(health.memory_total_gb, Math.round((memory.total_bytes / 2 ** 30) * 10) / 10);
  assert.ok(memory.used_bytes > 0 && memory.used_bytes < memory.total_bytes);
  assert.ok(diagnosis.issues.length > 0);
});

test("what starts by itself is listed, with this program as its own, and its folder is asked for by name", async (t) => {
  const home = privateHome(t);
  const autostart = join(home, ".config/autostart");
  mkdirSync(autostart, { recursive: true });
  writeFileSync(join(autostart, "backup-agent.desktop"), "");
  const driver = await Driver.start(home);
  const { ok: items } = await driver.call("get_startup_list");
  assert.deepEqual(
    items.map(({ name, own }) => [name, own]).sort(),
    [
      ["backup-agent", false],
      ["quelvane", true],
    ],
  );
  assert.equal((await driver.call("diagnose_slowness")).ok.startup_count, 2);
  const open = async (id) => (await driver.call("open_folder", { kind: "startup", id })).error;
  assert.equal(await open("user:backup-agent"), "That is not a folder on this computer.");
  assert.equal(await open("user:gone"), "That item is no longer listed. Check again, then open its folder.");
});
