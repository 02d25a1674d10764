// A folder for which another computer or a program answers, and which falls silent: threads that wait for it are freed by
// nobody, not even by the end of the process. All else goes on.
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, readdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { describe, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import { noCloud } from "../cloud/service.mjs";
import { eicar, putFile } from "../files.mjs";
import { until } from "../until.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";
import { homeWithHangingFolder, mountHangingFolder } from "./hanging_folder.mjs";

const asRoot = { skip: process.getuid() !== 0 && "needs root" };
const sideBySide = { ...asRoot, concurrency: 6 };

const moments = [
  "a folder is opened",
  "a folder is listed",
  "a file is looked up",
  "a file is opened",
  "a file is read",
  "a file is closed",
  "a file is taken into quarantine",
  "slow",
];

/** Each begins the next start. The process may stay, but not in the way. */
const ends = {
  quit: (driver) => {
    driver.end();
    new Driver(driver.home, noCloud);
  },
  restart: (driver) => driver.result("startup_restart"),
  kill: (driver) => {
    process.kill(driver.pid, "SIGKILL");
    new Driver(driver.home, noCloud);
  },
};

/** Real-time protection takes a harmful file from a folder that answers. */
async function isProtected(when, home, seconds, folder = "Desktop") {
  const file = putFile(home, `${folder}/new.com`, eicar);
  await until(`a harmful file elsewhere is in quarantine ${when}`, () => !existsSync(file), seconds);
}

const scanned = (driver, seconds) =>
  until("the scan has ended", async () => (await driver.result("get_scan_progress")).status !== "scanning", seconds);

describe("nothing but a folder suffers when it falls silent", sideBySide, () => {
  for (const [index, [place, moment]] of ["Downloads/cloud", "Downloads"]
    .flatMap((place) => moments.map((moment) => [place, moment]))
    .entries()) {
    const how = moment === "slow" ? "which is slow" : `as ${moment}`;
    test(`${place}, ${how}`, async (t) => {
      const made = await homeWithHangingFolder(t, place, moment);
      if (!made) return t.skip("no such mounts here");
      const { home, folder, silent } = made;

      const driver = await Driver.start(home, noCloud);
      driver.send({ id: "scan", command: "start_custom_scan" });
      driver.send({ answer: folder });
      await (moment === "slow" ? sleep(3000) : silent);
      await isProtected("meanwhile", home, 5);

      if (moment === "slow") await driver.result("cancel_scan");
      await scanned(driver, 90);
      await driver.result("start_scan", { scanType: "quick" });
      if (moment !== "slow" || place !== "Downloads") await scanned(driver, 20);

      const end = Object.keys(ends)[index % 3];
      await ends[end](driver);
      await isProtected(`after a ${end}`, home, 15);
    });
  }

  for (const [kind, place, whose] of [
    ["fuse.sshfs", "Documents", "another share"],
    ["fuse.encfs", "Documents", "an encrypted folder whose files lie on one"], // which counts as this computer's
    ["fuse.encfs", "vault", "a link into such a folder"],
  ]) {
    test(`a share beside ${whose}`, async (t) => {
      const made = await homeWithHangingFolder(t, place, "a folder is listed", kind);
      if (!made) return t.skip("no such mounts here");
      const { home, folder, silent, mountAnother } = made;
      if (place !== "Documents") symlinkSync(join(folder, "deeper"), join(home, "Documents"));
      await mountAnother("Downloads");
      const driver = await Driver.start(home, noCloud);
      await silent;
      const allAreProtected = (when, seconds) =>
        Promise.all(["Downloads", "Desktop"].map((folder) => isProtected(when, home, seconds, folder)));
      await allAreProtected("meanwhile", 20);
      assert.ok(await driver.result("get_protection_status"));
      await driver.result("start_scan", { scanType: "quick" });
      await scanned(driver, 60);
      ends.quit(driver);
      await allAreProtected("after the next start", 25); // it is waited for in vain
    });
  }

  test("files that came just before", async (t) => {
    const made = await homeWithHangingFolder(t, "elsewhere", "a file is taken into quarantine");
    if (!made) return t.skip("no such mounts here");
    const { home, folder, silent, answerAgain } = made;
    await Driver.start(home, noCloud);
    const name = (number) => `new/${String(number).padStart(4, "0")}.txt`;
    const harmful = [200, 2000, 2499];
    for (let i = 0; i < 2500; ++i) putFile(folder, name(i), harmful.includes(i) ? eicar : `${i}`);
    symlinkSync(folder, join(home, "Downloads"));
    await silent;
    await sleep(8000);
    answerAgain();
    await until("none is left", () => !harmful.some((number) => existsSync(join(folder, name(number)))));
  });

  test("a folder that is mounted anew is protected, whoever hangs in what was there before", async (t) => {
    const mounts = [];
    t.after(() => mounts.forEach(({ program }) => program.kill("SIGKILL")));
    const home = privateHome(t);
    const folder = join(home, "Downloads");
    mkdirSync(folder);
    const driver = await Driver.start(home, noCloud);
    const amongItsMounts = ["--user", "--mount", `--target=${driver.pid}`];
    const mount = (moment) => {
      mounts.push(mountHangingFolder(["nsenter", ...amongItsMounts, "python3"], folder, moment));
      return mounts.at(-1).mounted;
    };

    if (!(await mount("a folder is listed"))) return t.skip("no such mounts here");
    await mounts[0].silent;
    await sleep(1000); // others may have come first
    spawnSync("nsenter", [...amongItsMounts, "umount", "--lazy", folder]);
    assert.ok(await mount("never")); // after a minute, another thread looks there
    const listed = () => driver.result("get_quarantine_items");
    await until("its harmful file is in quarantine", async () => (await listed()).length === 1, 90);
  });
});

/** What the threat log says of each file, and how many are listed in quarantine. */
const lists = async (driver) => [
  (await driver.result("get_findings")).map(({ state }) => state),
  (await driver.result("get_quarantine_items")).length,
];
const tells = (driver, ...expected) =>
  until(`the lists tell ${expected}`, async () => isDeepStrictEqual(await lists(driver), expected));

test("a file that was on its way into quarantine gets there once its folder answers again", asRoot, async (t) => {
  const made = await homeWithHangingFolder(t, "elsewhere", "a file is taken into quarantine");
  if (!made) return t.skip("no such mounts here");
  const { home, folder, silent, answerAgain } = made;
  const driver = await Driver.start(home, noCloud);

  driver.send({ id: "scan", command: "start_custom_scan" });
  driver.send({ answer: folder });
  await silent;
  await scanned(driver, 20);
  assert.deepEqual(await lists(driver), [["needs_action"], 0]);
  const [{ id }] = await driver.result("get_findings");
  const refused = await driver.call("quarantine_reported_threat", { threatId: id });
  assert.equal(refused.error, "Its folder does not answer.");

  answerAgain();
  await tells(driver, ["quarantined"], 1);
  assert.ok(!existsSync(join(folder, "deeper/test.com")));
});

test("a file whose folder breaks off as it leaves is kept until somebody can look there", asRoot, async (t) => {
  const made = await homeWithHangingFolder(t, "elsewhere", "a file is taken into quarantine");
  if (!made) return t.skip("no such mounts here");
  const { home, folder, silent, breakOff, unmount, mountAnew } = made;
  const driver = await Driver.start(home, noCloud);
  driver.send({ id: "scan", command: "start_custom_scan" });
  driver.send({ answer: folder });
  await silent;
  breakOff();
  await scanned(driver, 20);
  await tells(driver, ["needs_action"], 1);
  await driver.end();

  unmount();
  await mountAnew();
  await tells(await Driver.start(home, noCloud), ["needs_action"], 0);
  assert.ok(existsSync(join(folder, "deeper/test.com")));
});

test("a file whose folder falls silent as it comes back keeps no other in quarantine", asRoot, async (t) => {
  const made = await homeWithHangingFolder(t, "elsewhere", "a file comes back from there");
  if (!made) return t.skip("no such mounts here");
  const { home, folder, silent, answerAgain } = made;
  const driver = await Driver.start(home, noCloud);
  const other = putFile(home, "Desktop/test.com", eicar);
  await until("one is in quarantine", () => !existsSync(other));
  driver.send({ id: "scan", command: "start_custom_scan" });
  driver.send({ answer: folder });
  const listed = () => driver.result("get_quarantine_items");
  await until("both are", async () => (await listed()).length === 2);
  const [hanging, free] = await listed();

  const restore = ({ id }) => driver.call("restore_quarantine_item", { itemId: id });
  const first = restore(hanging);
  await silent;
  assert.equal((await restore(free)).error, undefined);
  assert.ok(existsSync(other));
  assert.equal((await first).error, "Its folder does not answer.");
  assert.deepEqual(await listed(), [hanging]);

  answerAgain();
  await until("it can come back", async () => (await restore(hanging)).error === undefined);
  assert.ok(existsSync(join(folder, "deeper/test.com")));
});

describe("what a dying program left under way is settled once its folder is mounted again", sideBySide, () => {
  for (const [moment, whileAway, then] of [
    ["a file is taken into quarantine", "gone", "needs_action"],
    ["a file comes back from there", "quarantined", "restored"],
  ]) {
    test(`as ${moment}`, async (t) => {
      const made = await homeWithHangingFolder(t, "elsewhere", moment);
      if (!made) return t.skip("no such mounts here");
      const { home, folder, silent, unmount, mountAnew } = made;
      const dying = await Driver.start(home, noCloud);
      dying.send({ id: "scan", command: "start_custom_scan" });
      dying.send({ answer: folder });
      if (then === "restored") {
        await tells(dying, ["quarantined"], 1);
        const [{ id }] = await dying.result("get_quarantine_items");
        dying.call("restore_quarantine_item", { itemId: id });
      }
      await silent;
      process.kill(dying.pid, "SIGKILL");
      unmount();
      await dying.ended;

      const next = await Driver.start(home, noCloud);
      await sleep(1000); // by then it has looked at what was under way
      await tells(next, [whileAway], 1);
      assert.deepEqual(readdirSync(folder), [], "what comes back there is hidden later");
      await next.end();
      await mountAnew();
      await tells(await Driver.start(home, noCloud), [then], 0);
    });
  }
});

describe("earlier versions of other files are there when a folder falls silent", sideBySide, () => {
  for (const [command, moment] of [
    ["backup_file", "a file is read"],
    ["backup_directory", "a file is read"],
    ["restore_backup", "a file comes back from there"],
  ]) {
    test(`${command}, as ${moment}`, { timeout: 60_000 }, async (t) => {
      const made = await homeWithHangingFolder(t, "elsewhere", moment);
      if (!made) return t.skip("no such mounts here");
      const { home, folder, silent, answerAgain } = made;
      const driver = await Driver.start(home, noCloud);
      const [letter, plan] = [join(folder, "letter.txt"), putFile(home, "plan.txt", "first")];
      const keep = (path) => driver.result("backup_file", { path });
      const restore = (originalPath) => driver.result("restore_backup", { originalPath, version: 1 });
      const versionsOf = async (path) =>
        (await driver.result("list_backups")).filter(({ original_path }) => original_path === path).length;

      if (command === "restore_backup") {
        await keep(letter);
        writeFileSync(letter, "now");
      }
      const before = await versionsOf(letter);
      const hanging = driver.call(command, { path: command === "backup_file" ? letter : folder, originalPath: letter });
      await silent;
      await keep(plan);
      writeFileSync(plan, "second");
      await restore(plan);
      assert.equal(readFileSync(plan, "utf8"), "first");
      assert.equal((await driver.result("get_backup_stats")).total_files, 1 + before);
      assert.equal((await hanging).error, "Its folder does not answer.");

      // Nothing of what was given up happens later.
      answerAgain();
      const unfinished = () =>
        [folder, join(dataFolder(home), "ransomware_backups")]
          .flatMap((place) => readdirSync(place))
          .filter((name) => /restoring|[.]new$/.test(name));
      await until("nothing is left", async () => unfinished().length === 0 && (await versionsOf(letter)) === before);
      if (command === "restore_backup") {
        assert.equal(readFileSync(letter, "utf8"), "now");
        await restore(letter);
      } else await keep(letter);
      assert.ok(readFileSync(letter, "utf8").startsWith("Dear Anna"));
    });
  }
});

test("a slow line is no silent one, however much is written there", { ...asRoot, timeout: 120_000 }, async (t) => {
  const made = await homeWithHangingFolder(t, "elsewhere", "a slow line");
  if (!made) return t.skip("no such mounts here");
  const large = join(made.folder, "large.zip");
  const content = readFileSync(large);
  const driver = await Driver.start(made.home, noCloud);
  const scan = async (folder) => {
    const begun = driver.result("start_custom_scan");
    driver.send({ answer: folder });
    await begun;
    await scanned(driver, 60);
    const [{ files_scanned, not_checked }] = await driver.result("get_scan_history", { limit: 1 });
    assert.deepEqual([files_scanned > 0, not_checked], [true, 0]);
  };

  await scan(made.folder);
  const listed = () => driver.result("get_quarantine_items");
  const isLarge = ({ file_name }) => file_name === "large.zip";
  const restored = [];
  for (const { id } of (await listed()).sort((one, other) => isLarge(other) - isLarge(one))) {
    restored.push(driver.result("restore_quarantine_item", { itemId: id }));
    await sleep(500);
  }
  assert.equal((await listed()).length, 2, "the small one waits for its turn");
  await Promise.all(restored);
  assert.ok(readFileSync(large).equals(content));

  await driver.result("backup_file", { path: large });
  writeFileSync(large, "now");
  const notes = dirname(putFile(made.folder, "notes/first.txt", "Dear Anna"));
  const back = driver.result("restore_backup", { originalPath: large, version: 1 });
  await scan(notes);
  await back;
  assert.ok(readFileSync(large).equals(content));
});

test("looking for browsers' caches ends in a folder that falls silent", { ...asRoot, timeout: 60_000 }, async (t) => {
  const made = await homeWithHangingFolder(t, ".cache", "a folder is opened");
  if (!made) return t.skip("no such mounts here");
  mkdirSync(join(made.folder, "mozilla/firefox"), { recursive: true });
  const driver = await Driver.start(made.home, noCloud);
  assert.equal((await driver.result("scan_browsers")).length, 2);
});

describe("a folder that a program answers for is protected", sideBySide, () => {
  for (const [place, kind] of [
    ["Downloads", "fuse.davfs"],
    ["Documents/encrypted", "fuse.gocryptfs"],
  ]) {
    test(place, async (t) => {
      const made = await homeWithHangingFolder(t, place, "never", kind);
      if (!made) return t.skip("no such mounts here");
      const { home } = made;

      await Driver.start(home, noCloud);
      const file = putFile(home, join(place, "new.com"), eicar);
      await until("it is in quarantine", () => !existsSync(file), 10);
    });
  }

  test("Pictures, from ransomware", async (t) => {
    const made = await homeWithHangingFolder(t, "Pictures", "never", "fuse.davfs");
    if (!made) return t.skip("no such mounts here");

    const driver = await Driver.start(made.home, noCloud);
    await until("an attack raises an alert", async () => {
      for (const name of ["a", "b", "c"]) putFile(made.folder, `${name}${Date.now()}.locked`, randomBytes(2000));
      await sleep(500);
      return (await driver.result("get_threat_log")).some(({ path }) => path === made.folder);
    });
  });
});
