// Moves, renames, links and mounts folders with harmful files in watched folders, overflows the system's queue of
// events and kills the program, often some times in a row: after the next start none may be left. For a longer run, also
// with files older than a minute:   ROUNDS=50 SEED=7 OLD=1 node --test tests/driver/realtime.test.mjs
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import {
  cpSync, existsSync, linkSync, mkdirSync, readdirSync, readFileSync, realpathSync, renameSync, symlinkSync, unlinkSync, writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { eicar, logOf } from "../files.mjs";
import { randomNumbers } from "../random.mjs";
import { until } from "../until.mjs";
import { Driver, privateHome } from "./driver.mjs";

const rounds = Number(process.env.ROUNDS ?? 3);
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);

const random = randomNumbers(seed);
const any = (list) => list[random(list.length)];

let names = 0;
const newName = () => `${any(["a", "b", "new folder", "ü"])}${names++}`;

/** Carries out a command with what only the program sees. */
function among(driver, ...command) {
  const enter = ["-t", driver.pid, "--user", "--mount", "--preserve-credentials"];
  spawnSync("nsenter", [...enter, ...command], { stdio: "ignore" });
}

function write(path, content = eicar) {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return path;
}

/** Everything below the folder; links are not followed. */
function below(folder) {
  return readdirSync(folder, { recursive: true, withFileTypes: true }).map((entry) => {
    return { path: join(entry.parentPath, entry.name), isFolder: entry.isDirectory(), isFile: entry.isFile() };
  });
}

function harmfulIn(folders) {
  const files = folders.flatMap(below).filter((entry) => entry.isFile);
  return files.map((file) => file.path).filter((path) => {
    try {
      return readFileSync(path, "utf8") === eicar;
    } catch {
      return false; // it went into quarantine just now
    }
  });
}

test(`no harmful file outlives what happens to its folder (SEED=${seed})`, async (t) => {
  const home = privateHome(t);
  const watched = ["Downloads", "Desktop"].map((name) => join(home, name));
  const store = join(home, "elsewhere");
  for (const folder of watched) write(join(folder, "deeper/still/text"), "harmless");
  // The third watched folder is a link, which will lead elsewhere.
  const documents = join(home, "Documents");
  mkdirSync(join(home, "documents0"));
  symlinkSync("documents0", documents);

  /** A folder with harmful files that nobody watches yet. */
  const prepared = Array.from({ length: rounds * 6 }, () => {
    const tree = join(store, newName());
    for (let i = 0; i <= random(3); ++i) write(join(tree, newName(), newName(), `test${i}.${any(["com", "txt", "js"])}`));
    return tree;
  });
  if (process.env.OLD) await sleep(70_000);

  let driver = await Driver.start(home);

  const folders = () => watched.flatMap((top) => [top, ...below(top).filter((e) => e.isFolder).map((e) => e.path)]);
  const rename = (from) => {
    const to = join(any(folders().filter((folder) => !`${folder}/`.startsWith(`${from}/`))), newName());
    renameSync(from, to);
    return to;
  };
  const happenings = {
    write: () => write(join(any(folders()), newName(), "test.com")),
    "move in and rename": async () => {
      let tree = join(any(folders()), newName());
      renameSync(prepared.pop(), tree);
      for (let i = random(4); i > 0; --i) {
        await sleep(random(20));
        tree = rename(tree);
      }
    },
    "rename any folder": () => {
      const inner = folders().filter((folder) => !watched.includes(folder));
      if (inner.length > 0) rename(any(inner));
    },
    link: () => linkSync(write(join(store, newName())), join(any(folders()), newName())),
    "make a watched folder anew": () => {
      const top = any(watched);
      renameSync(top, join(store, newName()));
      cpSync(prepared.pop(), top, { recursive: true });
    },
    "lead a watched link elsewhere": () => {
      const place = join(home, newName());
      renameSync(prepared.pop(), place);
      unlinkSync(documents);
      symlinkSync(place, documents);
    },
    mount: () => {
      const place = join(any(watched), newName());
      mkdirSync(place);
      among(driver, "mount", "--bind", prepared.pop(), place);
    },
    overflow: async () => {
      process.kill(driver.pid, "SIGSTOP");
      const [one, other] = ["one", "other"].map((name) => join(watched[0], name));
      write(one, "harmless");
      for (let i = 0; i < 5000; ++i) {
        renameSync(one, other);
        renameSync(other, one);
      }
      await happenings["move in and rename"]();
      happenings.write();
      process.kill(driver.pid, "SIGCONT");
    },
  };

  const done = [];
  const isClean = async () => {
    // As the program sees them, with what is mounted there.
    const seen = [...watched, realpathSync(documents)].map((folder) => `/proc/${driver.pid}/root${folder}`);
    for (let i = 0; i < 1200 && harmfulIn(seen).length > 0; ++i) await sleep(100);
    assert.deepEqual(harmfulIn(seen), [], done.join(", "));
  };
  for (let round = 0; round < rounds; ++round) {
    for (let i = 0; i < 5; ++i) {
      const what = any(Object.keys(happenings));
      done.push(what);
      await happenings[what]();
      await sleep(random(2) * random(300));
    }
    if (random(3) === 0) await isClean();
    for (let kills = 1 + random(6); kills > 0; --kills) {
      done.push("kill");
      await driver.kill();
      happenings.write();
      driver = await Driver.start(home);
    }
    await isClean();
  }
  await driver.end();
});

// Without a system of its own, the program would share its limits with everybody.
const isApart = spawnSync("unshare", ["--map-root-user", "--mount", "true"]).status === 0;

test("what the system lacks for a moment costs no protection", { skip: !isApart && "needs namespaces" }, async (t) => {
  const home = privateHome(t);
  const allowWatchers = (most) => `echo ${most} > /proc/sys/user/max_inotify_instances`;
  const driver = await Driver.start(home, {}, allowWatchers(0));
  const modules = async () => {
    const { modules } = await driver.result("get_protection_status");
    return Object.fromEntries(modules.map(({ id, status }) => [id, status]));
  };
  assert.equal((await modules()).realtime, "error");
  await driver.result("toggle_protection_module", { moduleId: "ransomware", enabled: false });
  const first = write(join(home, "Downloads/first.com"));
  await sleep(11_000);
  among(driver, "bash", "-c", allowWatchers(100));
  await until("protection has begun", () => !existsSync(first));
  const { realtime, ransomware } = await modules();
  assert.deepEqual({ realtime, ransomware }, { realtime: "active", ransomware: "inactive" });
  assert.equal(logOf(home).match(/Failed to watch .*Downloads/g).length, 1, "it is told once");

  const allowFiles = (most) => spawnSync("prlimit", ["--pid", driver.pid, `--nofile=${most}:`]);
  allowFiles(0);
  const second = write(join(home, "Downloads/second.com"));
  await sleep(1000);
  assert.ok(existsSync(second), "nobody could open it");
  allowFiles(1024);
  await until("it can be opened", () => !existsSync(second));
  await driver.end();
});
