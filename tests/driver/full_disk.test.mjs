// The disk fills up and gets room again at random moments, while harmful files arrive, are quarantined and come back,
// versions of others are kept, scans run, and everything rests. For a longer run, also on "ext4-1k", "btrfs" or "xfs":
//   DISK=btrfs SECONDS=1800 SEED=7 node --test tests/driver/full_disk.test.mjs
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import {
  existsSync, linkSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, statfsSync, writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import test from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { noCloud } from "../cloud/service.mjs";
import { eicar, isWhole, putFile, suspiciousScript, textOf } from "../files.mjs";
import { randomNumbers } from "../random.mjs";
import { until } from "../until.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";
import { SmallDisk, fits, needsDisk } from "./small_disk.mjs";

const seconds = Number(process.env.SECONDS ?? 8);
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
const kind = process.env.DISK ?? "ext4";

/** Packs the test file into a ZIP, with as much beside it. */
const packTestFile = `
import io, os, sys, zipfile
archive = io.BytesIO()
with zipfile.ZipFile(archive, "w") as packed:
    packed.writestr("test.com", sys.argv[1])
    packed.writestr("photo.jpg", os.urandom(int(sys.argv[2])))
sys.stdout.buffer.write(archive.getvalue())`;
const archiveWith = (more) => execFileSync("python3", ["-c", packTestFile, eicar, String(more)], { maxBuffer: 2 ** 22 });

/** What a person does, whether the disk has room or not. */
class Person {
  /** The harmful files that arrived, with what is in them. */
  given = new Map();
  /** Those that the person wanted back. Where there was no room for one, it may still come. */
  wanted = new Set();
  #archives = [0, 300_000, 2_000_000].map(archiveWith);
  #prepared = [];
  #count = 0;
  #saves = 0;

  constructor(home, driver) {
    this.driver = driver;
    for (const folder of ["Downloads", "Documents", "elsewhere"]) mkdirSync(join(home, folder));
    this.home = home;
    this.letter = join(home, "Documents/letter.txt");
    writeFileSync(this.letter, textOf(0));
  }

  items = () => this.driver.result("get_quarantine_items");
  async toDecide() {
    const findings = await this.driver.result("get_findings", { limit: 100_000 });
    return findings.filter(({ state }) => state === "needs_action");
  }

  /** Writes it where nobody looks, and gives its path; nothing when there is no room. */
  #write(name, content) {
    const path = join(this.home, "elsewhere", name);
    if (fits(() => writeFileSync(path, content))) return path;
    rmSync(path, { force: true });
  }

  /** Known malware, or what a person has to decide on. No two are the same: what came back once is trusted. */
  #harmful(number) {
    const archive = this.#archives[number % 4];
    if (!archive) return { name: `${number}.bat`, content: Buffer.from(`${suspiciousScript}rem ${textOf(number)}`) };
    const comment = Buffer.from(`file ${number}`);
    const content = Buffer.concat([archive, comment]);
    content.writeUInt16LE(comment.length, archive.length - 2);
    return { name: `${number}.zip`, content };
  }

  /** Some always wait to arrive, so that they also do when there is no room to write new ones. */
  #prepare() {
    while (this.#prepared.length < 10) {
      const { name, content } = this.#harmful(++this.#count);
      const path = this.#write(name, content);
      if (!path) return;
      this.#prepared.push({ path, name, content });
    }
  }

  /** Nobody has more than these. False when none has come back that could go. */
  #hasRoomForOne(any) {
    if (this.given.size < 60) return true;
    const path = any([...this.wanted].filter(existsSync));
    if (!path) return false;
    rmSync(path);
    this.wanted.delete(path);
    return this.given.delete(path);
  }

  doings = {
    download: (any) => {
      if (!this.#hasRoomForOne(any)) return;
      this.#prepare();
      const file = this.#prepared.shift();
      if (!file) return;
      const path = join(this.home, "Downloads", file.name);
      if (fits(() => renameSync(file.path, path))) this.given.set(path, file.content);
      else this.#prepared.push(file);
    },
    restore: async (any) => {
      const item = any(await this.items());
      if (!item) return;
      this.wanted.add(item.original_path);
      await this.driver.call("restore_quarantine_item", { itemId: item.id });
    },
    quarantine: async (any) => {
      const finding = any(await this.toDecide());
      if (finding) await this.driver.call("quarantine_reported_threat", { threatId: finding.id });
    },
    "save the letter": async () => {
      const written = this.#write("letter.txt", textOf(++this.#saves));
      if (written) fits(() => renameSync(written, this.letter));
      await this.driver.call("backup_file", { path: this.letter });
    },
    "take an earlier letter": async (any) => {
      const { ok } = await this.driver.call("get_file_backup_versions", { originalPath: this.letter });
      const { version } = any(ok ?? []) ?? {};
      if (version) await this.driver.call("restore_backup", { originalPath: this.letter, version });
    },
    scan: () => this.driver.call("start_scan", { scanType: "quick" }),
  };
}

async function live(person, disk) {
  const end = Date.now() + seconds * 1000;
  const isOver = () => Date.now() > end;
  const isQuiet = () => Math.floor((end - Date.now()) / 3000) % 3 === 1;
  const fillAndEmpty = async (random) => {
    while (!isOver()) {
      disk.fill(random(2) * random(100_000));
      await sleep(random(4000));
      disk.makeRoom();
      await sleep(random(2000));
    }
  };
  const act = async (random) => {
    const any = (list) => list[random(list.length)];
    while (!isOver()) {
      if (!isQuiet()) await any(Object.values(person.doings))(any);
      await sleep(random(100));
    }
  };
  await Promise.all([fillAndEmpty(randomNumbers(seed)), ...[1, 2, 3].map((more) => act(randomNumbers(seed + more)))]);
}

/** Asks until nothing is left, for a minute at most. */
async function nothingIsLeft(what, find) {
  let left;
  await until(what, async () => (left = await find()).length === 0).catch(() => assert.deepEqual(left, [], what));
}

/** Soon after there is room again. */
async function check(person) {
  const { driver, given, wanted, letter } = person;
  const files = [...given.keys()];
  const listed = async () => (await person.items()).map((item) => item.original_path);
  const isThere = (path) => existsSync(path) && readFileSync(path).equals(given.get(path));

  await nothingIsLeft("what is harmful is in quarantine or waits for a decision", async () => {
    const toDecide = (await person.toDecide()).map(({ path }) => path);
    return files.filter((path) => existsSync(path) && !wanted.has(path) && !toDecide.includes(path));
  });
  await nothingIsLeft("each file is in its place or in the list", async () => {
    const inList = await listed();
    const places = (path) => inList.filter((one) => one === path).length + isThere(path);
    return files.filter((path) => places(path) !== 1).map((path) => `${basename(path)} is in ${places(path)} places`);
  });
  const wantedBack = new Set();
  const takenAgain = new Set();
  await nothingIsLeft("each comes back as it was, and stays", async () => {
    // Also those that there was no room for before, and that go into quarantine only now.
    for (const { id, original_path: path } of await person.items()) {
      if (wantedBack.has(path)) takenAgain.add(path);
      wantedBack.add(path);
      await driver.result("restore_quarantine_item", { itemId: id });
    }
    return files.filter((path) => !isThere(path) || takenAgain.has(path));
  });

  const versions = (await driver.result("list_backups")).map(({ backup_path }) => backup_path);
  assert.deepEqual([letter, ...versions].filter((file) => !isWhole(readFileSync(file, "utf8"))), []);
}

/** What the program did with the files that a failure names. */
function tellOf(failure, log) {
  const names = new Set(failure.message.match(/\d+\.(zip|bat)/g));
  const isAbout = (line) => names.has(line.match(/\/(\d+\.(zip|bat))/)?.[1]);
  console.log(readFileSync(log, "utf8").split("\n").filter(isAbout).join("\n"));
}

test(`a full disk costs no file and no protection (DISK=${kind}, SEED=${seed})`, needsDisk, async (t) => {
  const disk = new SmallDisk(kind);
  const home = privateHome(t, disk.folder);
  t.after(() => disk.giveBack());
  // The log always has room, so that it can tell of a failure.
  const driver = await Driver.start(home, { ...noCloud, XDG_STATE_HOME: disk.place, QUELVANE_LOG_ALL: "1" });
  const person = new Person(home, driver);
  const work = async () => {
    await live(person, disk);
    disk.makeRoom();
    await check(person).catch((failure) => {
      tellOf(failure, join(disk.place, "quelvane.desktop/quelvane.log"));
      throw failure;
    });
    t.diagnostic(`${person.given.size} files, of which ${person.wanted.size} were wanted back`);
  };
  await Promise.race([work(), driver.ended.then((how) => assert.fail(`the program ended: ${how}`))]);
});

test("a harmful file with many names leaves room, and a small one never stays", needsDisk, async (t) => {
  const disk = new SmallDisk(kind);
  const home = privateHome(t, disk.folder);
  t.after(() => disk.giveBack());
  const unpacked = join(home, "elsewhere");
  const first = putFile(home, "elsewhere/0.zip", archiveWith(3_000_000));
  for (let number = 1; number < 60; ++number) linkSync(first, join(unpacked, `${number}.zip`));
  const downloads = join(home, "Downloads");
  mkdirSync(downloads);
  const driver = await Driver.start(home, noCloud);
  const room = () => statfsSync(home).bavail;
  const before = room();
  renameSync(unpacked, join(downloads, "unpacked"));
  await until("each is in quarantine or waits for a decision", async () => {
    const findings = await driver.result("get_findings", { limit: 1000 });
    return findings.length === 60;
  });
  t.diagnostic(`${readdirSync(join(downloads, "unpacked")).length} names stay, and ${room() / before} of the room`);
  assert.ok(room() > before / 3, "half of the room stays free, but for what the program notes");

  disk.fill(10_000_000);
  const small = putFile(home, "elsewhere/small.com", eicar);
  linkSync(small, join(home, "its other name"));
  renameSync(small, join(downloads, "small.com"));
  await until("it is in quarantine, which holds more than is free", () => !existsSync(join(downloads, "small.com")));
  await driver.end();
});

test("a newer version also starts with the store of the one before", needsDisk, async (t) => {
  const disk = new SmallDisk("ext4"); // btrfs has no room then to write over a file, either
  const home = privateHome(t, disk.folder);
  t.after(() => disk.giveBack());
  await (await Driver.start(home, noCloud)).end();
  const store = join(dataFolder(home), "quelvane.db");
  const older = `DROP INDEX threat_log_reports; ALTER TABLE threat_log DROP COLUMN of_others`;
  execFileSync("sqlite3", [store, older]);
  writeFileSync(`${store}-wal`, ""); // the program leaves it there
  disk.fill();
  const driver = await Driver.start(home, noCloud);
  assert.deepEqual(await driver.result("get_findings"), []);
  await driver.end();
});
