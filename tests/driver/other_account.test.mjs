// Another account leads shared folders elsewhere, at random moments, while the person's program quarantines, restores and
// brings versions back there: nothing outside these folders may change. For a longer run:
//   SECONDS=300 SEED=7 node --test tests/driver/other_account.test.mjs
import assert from "node:assert/strict";
import { spawn, spawnSync } from "node:child_process";
import {
  chmodSync, chownSync, existsSync, lstatSync, mkdirSync, readFileSync, readdirSync, renameSync, statfsSync,
} from "node:fs";
import { join, relative } from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { eicar, logOf, putFile, suspiciousScript } from "../files.mjs";
import { until } from "../until.mjs";
import { Driver, needsRoot, privateHome } from "./driver.mjs";
import { SmallDisk, needsDisk } from "./small_disk.mjs";

const seconds = Number(process.env.SECONDS ?? 8);
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
const person = 2001;
const attacker = 2002;

const here = (name) => fileURLToPath(new URL(name, import.meta.url));

/** What lies below the folder: each path with its owner, mode and content. No link is followed, and nobody looks at what is
 * left out, where the program is at work. */
function everythingIn(folder, leftOut) {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  const paths = entries.map((entry) => relative(folder, join(entry.parentPath, entry.name))).sort();
  return paths.filter((path) => !leftOut?.test(path)).map((path) => {
    const facts = lstatSync(join(folder, path));
    const content = facts.isFile() ? readFileSync(join(folder, path), "utf8") : "";
    return { path, uid: facts.uid, mode: facts.mode.toString(8), content };
  });
}
const personsOwn = (home) => everythingIn(home, /^[.](local|cache)/);

test(`no other account can use the program against the person (SEED=${seed})`, needsRoot, async (t) => {
  const home = privateHome(t);
  putFile(home, ".ssh/id_ed25519", "the person's key");
  putFile(home, ".config/autostart/other.desktop", "what the person starts");
  putFile(home, "Documents/letter.txt", "the person's letter");
  putFile(home, ".bashrc", "# the person's shell");
  mkdirSync(join(home, "Downloads"));
  for (const name of ["", ...readdirSync(home, { recursive: true })]) chownSync(join(home, name), person, person);

  const driver = await Driver.start(home, { ACCOUNT: String(person) }, ":", here("as-plain-account"));
  const before = personsOwn(home);

  const shared = "/tmp/shared";
  const as = (account, ...command) => {
    const env = { ...process.env, ACCOUNT: String(account), AMONG: String(driver.pid) };
    return new Promise((resolve) => spawn(here("as-plain-account"), command, { env, stdio: "inherit" }).on("close", resolve));
  };
  const attack = (...command) => as(attacker, ...command);
  await attack("mkdir", "-m", "777", shared, `${shared}/letters`);
  await attack("touch", `${shared}/plan.txt`);
  const letters = ["readable", "private"].map((name) => `${shared}/letters/${name}`);
  await as(person, "bash", "-ec", 'echo readable >"$0"; echo private >"$1"; chmod 644 "$0"; chmod 600 "$1"', ...letters);
  for (const path of letters) await driver.result("backup_file", { path });
  const ended = attack("/usr/bin/python3", here("attacker.py"), shared, home, String(seconds), String(seed));
  let isOver = false;
  ended.then(() => (isOver = true));

  let quarantined = 0;
  let restored = 0;
  let versions = 0;
  let written = 0;
  const plan = `${shared}/plan.txt`;
  while (!isOver) {
    for (const item of await driver.result("get_quarantine_items")) {
      ++quarantined;
      const { error } = await driver.call("restore_quarantine_item", { itemId: item.id });
      if (!error) ++restored;
      else await driver.call("delete_quarantine_item", { itemId: item.id });
    }
    // What came back is trusted, and the next bait would be.
    for (const { id } of await driver.result("list_exclusions")) await driver.result("remove_exclusion", { id });
    await driver.call("backup_file", { path: plan });
    const [version] = (await driver.call("get_file_backup_versions", { originalPath: plan })).ok ?? [];
    const brought = version && (await driver.call("restore_backup", { originalPath: plan, version: version.version }));
    if (brought?.ok) ++versions;
    for (const originalPath of letters) {
      const { ok } = await driver.call("restore_backup", { originalPath, version: 1, keepCurrent: false });
      if (ok && !ok.unchanged) ++written;
    }
    await sleep(1);
  }
  assert.equal(await ended, 0);
  t.diagnostic(`quarantined ${quarantined}, restored ${restored}, versions brought back ${versions}, letters ${written}`);
  assert.deepEqual(personsOwn(home), before);
  const left = everythingIn(`/proc/${driver.pid}/root${shared}`);
  assert.deepEqual(left.filter(({ content }) => content.includes("person")), [], "a secret got out");
  const lends = ({ uid, mode }) => uid === person && /^10[1-7]/.test(mode);
  assert.deepEqual(left.filter(lends), [], "a program acts for whoever starts it");
  const isChanged = ({ uid, mode }) => uid === person && /^100.([2367].|.[2367])$/.test(mode);
  assert.deepEqual(left.filter(isChanged), [], "others can change what is the person's");
  assert.ok(quarantined > 0, "nothing was quarantined, so nothing was tried");
});

test("no other account keeps protection busy, hides anything, or fills disk or memory", { skip: needsRoot.skip || needsDisk.skip }, async (t) => {
  const disk = new SmallDisk("ext4");
  chmodSync(disk.place, 0o755);
  const home = privateHome(t, disk.folder);
  t.after(() => disk.giveBack());
  for (const name of ["", "Downloads", "elsewhere"]) {
    mkdirSync(join(home, name), { recursive: true });
    chownSync(join(home, name), person, person);
  }
  const driver = await Driver.start(home, { ACCOUNT: String(person) }, ":", here("as-plain-account"));
  const amongItsMounts = (script) =>
    assert.equal(spawnSync("nsenter", ["--mount", `--target=${driver.pid}`, "bash", "-ec", script], { stdio: "inherit" }).status, 0);
  const arrives = (name, content) => {
    const made = putFile(home, `elsewhere/${name}`, content);
    chownSync(made, person, person);
    renameSync(made, join(home, "Downloads", name));
    return join(home, "Downloads", name);
  };
  const room = () => statfsSync(home).bavail;
  const memory = () => Number(readFileSync(`/proc/${driver.pid}/status`, "utf8").match(/VmHWM:\s+(\d+) kB/)[1]) / 1024;
  const firstFound = async () => (await driver.result("get_findings", { limit: 500 }))[0]?.path;
  const waiting = arrives("tool.bat", suspiciousScript);
  await until("a file waits for the person", async () => (await firstFound()) === waiting);
  const before = { room: room(), memory: memory() };

  const env = { ...process.env, ACCOUNT: String(attacker), AMONG: String(driver.pid) };
  const flood = spawn(here("as-plain-account"), ["/usr/bin/python3", here("flood.py"), "/tmp"], { env, stdio: "inherit", detached: true });
  try {
    amongItsMounts(`/usr/bin/python3 ${here("many_mounts.py")} /var/tmp`);
    const end = Date.now() + 15_000;
    for (let number = 0; Date.now() < end; ++number) {
      const path = arrives(`${number}.com`, eicar);
      await until("a harmful file is in quarantine at once", () => !existsSync(path), 5);
      await sleep(200);
    }
    const stick = "/media/somebody/STICK"; // as the system calls an account without a name
    amongItsMounts(`mount -t tmpfs none /media; mkdir -p ${stick}; mount -t tmpfs -o uid=${person} none ${stick}; echo -n '${eicar}' > ${stick}/test.com`);
    await until("a new stick is looked through", () => !existsSync(`/proc/${driver.pid}/root${stick}/test.com`), 20);
    assert.equal(await firstFound(), waiting);
  } finally {
    process.kill(-flood.pid);
  }
  const { modules, findings } = await driver.result("get_protection_status");
  assert.deepEqual(modules.filter(({ status }) => status === "error"), []);
  t.diagnostic(`room ${room() / before.room}, memory ${before.memory} to ${memory()} MB, ${JSON.stringify(findings)}`);
  assert.ok(room() > before.room / 4, "half of the room stays free, but for what the program notes");
  const most = process.env.PRESET === "tsan" ? 1500 : 300; // each watched folder knows of all the mounts
  assert.ok(memory() < before.memory + most, `${memory()} MB`);
  assert.ok(findings.needs_action + findings.gone < 2000, "what can't go into quarantine is forgotten in time");
  await driver.end();
});

/** Ransomware leaves its copies in place of the folder's files. */
const encryptAll = `import os, sys
os.chdir(sys.argv[1])
for name in os.listdir():
    with open(name + ".k2x", "wb") as copy: copy.write(os.urandom(5000))
    os.remove(name)`;

/** The system drops what it can't keep of so many events. */
const renameToAndFro = `import os
open("/tmp/a", "w").close()
while True: os.rename("/tmp/a", "/tmp/b"); os.rename("/tmp/b", "/tmp/a")`;

test("no other account hides what happens to the person's files", needsRoot, async (t) => {
  const home = privateHome(t);
  const attacked = Array.from({ length: 12 }, (_, number) => join(home, `Documents/letters${number}`));
  for (const folder of attacked) {
    for (let i = 0; i < 40; ++i) putFile(folder, `${i}.txt`, "Dear Anna,\n".repeat(500));
  }
  mkdirSync(join(home, "Downloads"));
  for (const name of ["", ...readdirSync(home, { recursive: true })]) chownSync(join(home, name), person, person);
  const driver = await Driver.start(home, { ACCOUNT: String(person) }, ":", here("as-plain-account"));
  const as = (account, ...command) => {
    const env = { ...process.env, ACCOUNT: String(account), AMONG: String(driver.pid) };
    return spawn(here("as-plain-account"), ["/usr/bin/python3", "-c", ...command], { env, stdio: "inherit" });
  };
  const flood = as(attacker, renameToAndFro);
  t.after(() => flood.kill());
  await sleep(3000);
  for (const folder of attacked) {
    as(person, encryptAll, folder);
    const harmful = putFile(home, "Downloads/test.com", eicar);
    const isNoticed = async () => (await driver.result("get_threat_log")).some(({ path }) => path === folder);
    // Half a minute later, the program looks again in any case.
    await until(`the attack on ${folder} raises an alert`, isNoticed, 15);
    await until("a harmful file is in quarantine", () => !existsSync(harmful), 5);
  }
  await driver.end();
});

test("no other account takes the watches from the person's folders", needsRoot, async (t) => {
  const home = privateHome(t);
  const downloads = join(home, "Downloads");
  mkdirSync(downloads);
  for (const folder of [home, downloads]) chownSync(folder, person, person);
  const driver = await Driver.start(home, { ACCOUNT: String(person), WATCHES: "400" }, ":", here("as-plain-account"));
  const as = (account, script) => {
    const env = { ...process.env, ACCOUNT: String(account), AMONG: String(driver.pid) };
    assert.equal(spawnSync(here("as-plain-account"), ["bash", "-ec", script], { env, stdio: "inherit" }).status, 0);
  };
  const before = await driver.result("get_protection_status");
  const timesLogged = () => logOf(home).split("other accounts have too many").length - 1;

  as(attacker, "mkdir /tmp/{1..2000}");
  await until("some of them are left out", timesLogged);
  as(person, `mkdir /tmp/own ${downloads}/{1..280}; sleep 1`); // what comes with a folder would be found without a watch
  const harmful = ["/tmp/own/test.com", join(downloads, "1/test.com"), join(downloads, "280/test.com")];
  for (const file of harmful) as(person, `echo -n '${eicar}' > ${file}`);
  for (const file of harmful) {
    await until(`${file} is in quarantine`, () => !existsSync(`/proc/${driver.pid}/root${file}`), 5);
  }
  assert.deepEqual((await driver.result("get_protection_status")).modules, before.modules);
  assert.equal(timesLogged(), 1);
});
