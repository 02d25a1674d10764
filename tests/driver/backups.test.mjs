// Earlier versions of files: the protection service keeps them while it answers.
import assert from "node:assert/strict";
import { appendFileSync, cpSync, existsSync, readFileSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { ProtectionService } from "../protection_service/service.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";

const start = (home, service) => Driver.start(home, service?.environment);

async function startService(t) {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  return service;
}

test("a file goes to the service and comes back the same", async (t) => {
  const home = privateHome(t);
  const service = await startService(t);
  const driver = await start(home, service);
  const file = join(home, "plan.txt");
  const first = Buffer.from(Array.from({ length: 300_000 }, (_, at) => at % 251));
  writeFileSync(file, first);
  assert.equal((await driver.call("backup_file", { path: `"${file}"` })).ok.version, 1);
  assert.deepEqual(service.backups[0].content, first);

  writeFileSync(file, "second");
  const { ok: restored } = await driver.call("restore_backup", {
    originalPath: file,
  });
  assert.deepEqual([restored.version, restored.kept_as, restored.kept_new], [1, 2, true]);
  assert.deepEqual(readFileSync(file), first);
  const { ok: stats } = await driver.call("get_backup_stats");
  assert.deepEqual([stats.protected, stats.total_files, stats.total_versions], [true, 1, 2]);
  await driver.call("delete_backup_version", {
    originalPath: file,
    version: 1,
  });
  assert.deepEqual(
    (await driver.call("list_backups")).ok.map(({ version }) => version),
    [2],
  );
});

test("a file stays as it was when its version does not arrive", async (t) => {
  const home = privateHome(t);
  const service = await startService(t);
  const driver = await start(home, service);
  const file = join(home, "plan.txt");
  writeFileSync(file, "1".repeat(2_500_000));
  await driver.call("backup_file", { path: file });
  writeFileSync(file, "now");
  const restore = async () => {
    const { error } = await driver.call("restore_backup", {
      originalPath: file,
      version: 1,
    });
    assert.equal(readFileSync(file, "utf8"), "now");
    assert.ok(!readdirSync(home).some((name) => name.endsWith(".restoring")));
    return error;
  };

  service.onBackup = ({ op }) => op === "backup_read" && (service.trouble = "away");
  assert.match(await restore(), /^The protection service did not answer: /);
  service.onBackup = service.trouble = undefined;

  service.backups[0].content[2_400_000] = 0;
  assert.equal(await restore(), "The backup's bytes are not what was kept, so nothing was restored.");
  service.backups[0].content[2_400_000] = "1".charCodeAt(0);
  service.onBackup = ({ op }) => op === "backup_read" && writeFileSync(file, "now");
  assert.equal(await restore(), "It changed in the meantime, so nothing was restored. Try again.");
});

test("a file that changes on its way to the service is not kept", async (t) => {
  const home = privateHome(t);
  const service = await startService(t);
  const driver = await start(home, service);
  const file = join(home, "log");
  writeFileSync(file, "a".repeat(300_000));
  const asked = [];
  service.onBackup = ({ op }) => asked.push(op) === 2 && appendFileSync(file, "b");
  const { error } = await driver.call("backup_file", { path: file });
  assert.equal(error, "The file changed while it was being backed up. Try again.");
  assert.equal(asked.at(-1), "backup_abandon");
  assert.equal(service.backups.length, 0);
});

test("local versions move to the service in their order and once each, wherever the program is killed", async (t) => {
  const first = privateHome(t);
  const copies = (home) => join(dataFolder(home), "ransomware_backups");
  const contents = ["1", "2".repeat(200_000)];
  const files = ["a", "b"].map((name) => join(first, name));
  const driver = await start(first);
  for (const content of contents) {
    for (const path of files) {
      writeFileSync(path, content);
      await driver.call("backup_file", { path });
    }
  }
  await driver.end();
  const expected = files.flatMap((path) => contents.map((content, at) => `${path} v${at + 1} ${content.length}`));

  let wasKilled = true;
  for (let last = 1; wasKilled; last++) {
    const home = privateHome(t);
    cpSync(copies(first), copies(home), { recursive: true });
    const service = await startService(t);
    const killed = await start(home, service);
    let asked = 0;
    const death = new Promise((died) => {
      service.onBackup = () => ++asked === last && killed.kill().then(() => died("killed"));
    });
    wasKilled = (await Promise.race([killed.call("get_backup_stats"), death])) === "killed";
    service.onBackup = undefined;
    await killed.end();

    const next = await start(home, service);
    const { ok: stats } = await next.call("get_backup_stats");
    assert.equal(stats.not_moved, 0);
    assert.deepEqual(
      service.backups.map((each) => `${each.original_path} v${each.version} ${each.content.length}`),
      expected,
      `killed at request ${last}`,
    );
    await next.end();
  }
});

test("a file with something mounted on it is written over", async (t) => {
  const home = privateHome(t);
  const file = join(home, "site.conf");
  writeFileSync(file, "first");
  const driver = await Driver.start(home, {}, `mount --bind "${file}" "${file}" || touch "${home}/not mounted"`);
  assert.equal((await driver.result("backup_file", { path: "~/site.conf" })).original_path, file);
  writeFileSync(file, "now");
  const restored = await driver.result("restore_backup", { originalPath: file });
  assert.deepEqual([restored.version, restored.kept_as], [1, 2]);
  assert.equal(readFileSync(file, "utf8"), "first");
  if (existsSync(join(home, "not mounted"))) t.skip("the system allows no mounts of one's own");
});
