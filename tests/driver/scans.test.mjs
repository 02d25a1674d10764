import assert from "node:assert/strict";
import { chmodSync, existsSync, mkdirSync, readFileSync, readdirSync, renameSync, statSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import test from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { CloudService, noCloud } from "../cloud/service.mjs";
import { eicar, putFile, suspiciousScript } from "../files.mjs";
import { until } from "../until.mjs";
import { Driver, privateHome } from "./driver.mjs";

const suspicious = (name) => `rem ${name}\r\n${suspiciousScript}`;

class Person {
  constructor(t) {
    this.home = privateHome(t);
  }

  file(path, content) {
    return putFile(this.home, path, content);
  }

  async open(cloud = noCloud) {
    this.driver = await Driver.start(this.home, cloud);
  }

  /** A command that must succeed. */
  call(command, args) {
    return this.driver.result(command, args);
  }

  async until(holds) {
    for (;;) {
      const progress = await this.call("get_scan_progress");
      if (holds(progress)) return progress;
      await wait(5);
    }
  }

  async quickScan() {
    assert.equal(await this.call("start_scan", { scanType: "quick" }), "quick_scan_started");
    return this.until((progress) => progress.status === "completed");
  }

  async startCustomScan(folder) {
    this.driver.send({ answer: folder });
    return this.call("start_custom_scan");
  }
}

test("what a scan finds goes into quarantine and comes back whole, or stays where the person decides", async (t) => {
  const person = new Person(t);
  const virus = person.file("Downloads/new/things/eicar.com", eicar);
  chmodSync(virus, 0o640);
  utimesSync(virus, 1_600_000_000.25, 1_600_000_000.25);
  const safe = person.file("Downloads/safe.bat", suspicious("safe"));
  const tool = person.file("Downloads/tools/a/tool.bat", suspicious("tool"));
  person.file("Downloads/tools/other.bat", suspicious("other"));
  await person.open();

  const first = await person.quickScan();
  assert.equal(first.progress, 100);
  assert.equal(first.threats_found, 4);
  assert.equal(existsSync(virus), false);
  const [item] = await person.call("get_quarantine_items");
  assert.deepEqual([item.original_path, item.file_name, item.size], [virus, "eicar.com", 68]);
  const idOf = (path) => first.threats.find((threat) => threat.path === path).id;
  // Real-time protection looks at what came just before the start, too: it may have been faster.
  assert.deepEqual(first.quarantined_ids, [idOf(virus)]);

  await person.call("restore_quarantine_item", { itemId: item.id });
  assert.equal(readFileSync(virus, "utf8"), eicar);
  assert.deepEqual([statSync(virus).mode & 0o777, statSync(virus).mtimeMs], [0o640, 1_600_000_000_250]);
  assert.deepEqual(await person.call("get_quarantine_items"), []);

  assert.equal((await person.call("trust_reported_threat", { threatId: idOf(safe) })).path, safe);
  const { exclusion, cleared } = await person.call("exclude_reported_threat_folder", { threatId: idOf(tool) });
  assert.deepEqual([exclusion.path, cleared], [dirname(tool), [idOf(tool)]]);

  const second = await person.quickScan();
  assert.deepEqual(second.threats.map((threat) => threat.name).length, 1, "only the one nobody decided on");
  assert.equal(existsSync(virus), true);
  assert.equal((await person.call("get_scan_history")).length, 2);
  const states = async () => (await person.call("get_findings")).map(({ path, state }) => `${basename(path)} ${state}`).sort();
  assert.deepEqual(await states(), ["eicar.com restored", "other.bat needs_action", "safe.bat marked_safe", "tool.bat marked_safe"]);
  assert.equal((await person.driver.call("open_folder", { kind: "detection", id: idOf(tool) })).error, "That is not a folder on this computer.");
  assert.equal((await person.driver.call("delete_detection_file", { id: second.threats[0].id })).error, "Only a file on this computer's own drives is deleted from here.");

  for (const { id } of await person.call("list_exclusions")) await person.call("remove_exclusion", { id });
  const waiting = ["other.bat needs_action", "safe.bat needs_action", "tool.bat needs_action"];
  assert.deepEqual(await states(), ["eicar.com needs_action", ...waiting]);
  assert.equal(await person.call("recheck_findings"), 4);
  await person.until((progress) => progress.status === "completed");
  assert.deepEqual(await states(), ["eicar.com quarantined", ...waiting]);
});

test("what is no longer excluded waits for a decision, unless another exclusion covers it", async (t) => {
  const person = new Person(t);
  const virus = person.file("x/eicar.com", eicar);
  person.file("y/same.com", eicar);
  for (const name of ["x/a.bat", "x/in/b.bat"]) person.file(name, suspicious(name));
  for (const name of ["x/copied.bat", "y/copy.bat"]) person.file(name, suspicious("copied"));
  await person.open();
  const scan = async () => {
    await person.startCustomScan(person.home);
    return person.until((progress) => progress.status === "completed");
  };
  const exclude = (folder) => {
    person.driver.send({ answer: join(person.home, folder) });
    return person.call("add_excluded_folder");
  };
  const remove = ({ id }) => person.call("remove_exclusion", { id });
  const waiting = async () => {
    const found = await person.call("get_findings");
    return found.filter(({ state }) => state === "needs_action").map(({ path }) => basename(path)).sort();
  };

  const { threats } = await scan();
  writeFileSync(virus, "another file");
  for (const { id } of await person.call("get_quarantine_items")) await person.call("restore_quarantine_item", { itemId: id });
  const [restored, same] = await person.call("list_exclusions");
  const copied = await person.call("trust_reported_threat", { threatId: threats.find(({ path }) => path.endsWith("copied.bat")).id });
  const [inner, outer] = [await exclude("x/in"), await exclude("x")];
  await scan();
  assert.deepEqual(await waiting(), []);

  await remove(copied);
  assert.deepEqual(await waiting(), ["copy.bat"]);
  await remove(outer);
  assert.deepEqual(await waiting(), ["a.bat", "copied.bat", "copy.bat"]);
  await remove(inner);
  await remove(restored);
  assert.deepEqual(await waiting(), ["a.bat", "b.bat", "copied.bat", "copy.bat"]);
  await remove(same);
  assert.deepEqual(await waiting(), ["a.bat", "b.bat", "copied.bat", "copy.bat", "same.com"]);
});

test("a file that is clean by now waits on only for a threat database that there is", async (t) => {
  for (const [cloud, state, unchecked] of [[{}, "cleared", 0], [noCloud, "needs_action", 1]]) {
    const person = new Person(t);
    const file = person.file("Downloads/tool.bat", suspicious("tool"));
    await person.open(cloud);
    assert.equal((await person.quickScan()).threats_found, 1);
    writeFileSync(file, "rem harmless\r\n");
    assert.equal(await person.call("recheck_findings"), 1);
    const check = await person.until((progress) => progress.status === "completed");
    assert.deepEqual([check.threats_found, check.cloud_unchecked], [0, unchecked]);
    assert.equal((await person.call("get_findings"))[0].state, state);
  }
});

test("known malware that may be run but not read is found as it arrives, and by a quick scan", async (t) => {
  const person = new Person(t);
  const unreadable = (path) => {
    const file = person.file(path, eicar);
    chmodSync(file, 0o111);
    return file;
  };
  mkdirSync(join(person.home, "Downloads"));
  const old = unreadable(".local/bin/old");
  // As a plain account: whoever may read every file has nothing to mend.
  person.driver = await Driver.start(person.home, noCloud, 'exec setpriv --bounding-set=-all --inh-caps=-all "$0"');
  const scan = await person.quickScan();
  assert.deepEqual([scan.quarantined_ids.length, scan.not_checked, existsSync(old)], [1, 0, false]);

  const arrived = join(person.home, "Downloads/new");
  renameSync(unreadable("new"), arrived);
  await until("real-time protection was there", () => !existsSync(arrived));
});

test("a folder that a link leads to has one name, for scans, real-time protection and exclusions", async (t) => {
  const person = new Person(t);
  const place = dirname(person.file("disk/dev/old.com", eicar));
  symlinkSync("disk", join(person.home, "Documents"));
  const tool = person.file("Documents/tool.bat", suspicious("tool"));
  await person.open();
  const watched = await person.call("get_watched_folders");
  const documents = { folder: join(person.home, "Documents"), place: join(person.home, "disk") };
  assert.deepEqual(watched.find(({ folder }) => folder === documents.folder), documents);

  person.driver.send({ answer: join(person.home, "Documents/dev") });
  assert.equal(await person.call("choose_folder_to_exclude"), place);
  assert.equal((await person.call("add_excluded_folder", { folder: place })).path, place);
  const unchosen = await person.driver.call("add_excluded_folder", { folder: person.home });
  assert.equal(unchosen.error, "Choose the folder again.");

  await person.quickScan();
  person.file("Documents/dev/new.com", eicar);
  writeFileSync(tool, `${suspicious("tool")}\r\n`);
  person.file("Documents/z.com", eicar);
  await until("real-time protection was there", () => !existsSync(join(person.home, "Documents/z.com")));
  assert.deepEqual(readdirSync(place).sort(), ["new.com", "old.com"]);
  const waiting = (await person.call("get_findings")).filter(({ state }) => state === "needs_action");
  assert.deepEqual(waiting.map(({ path }) => path), [join(person.home, "disk/tool.bat")]);
});

test("a scan is paused, goes on and is cancelled; there is never more than one", async (t) => {
  const person = new Person(t);
  for (let i = 0; i < 3000; i++) person.file(`many/${i % 50}/${i}.sh`, `echo ${i}\n`.repeat(500));
  await person.open();
  const folder = join(person.home, "many");
  assert.equal(await person.startCustomScan(null), null);
  assert.equal(await person.startCustomScan(folder), folder);
  await person.until((progress) => progress.files_scanned > 0);
  await person.call("pause_scan");
  await wait(300);
  const paused = await person.call("get_scan_progress");
  await wait(300);
  assert.deepEqual(await person.call("get_scan_progress"), paused);
  assert.equal(paused.status, "paused");
  const refused = await person.driver.call("start_scan", { scanType: "quick" });
  assert.equal(refused.error, "A scan is already running. Wait for it to finish, or stop it first.");
  await person.call("resume_scan");
  assert.equal((await person.until((progress) => progress.status === "completed")).files_scanned, 3000);

  let completed = 1;
  for (let round = 0; round < 50; round++) {
    await person.startCustomScan(folder);
    await wait(round);
    await person.call("cancel_scan");
    const ended = await person.until((progress) => progress.status !== "scanning");
    if (ended.progress === 100) completed++; // it was faster
    else assert.equal(ended.status, "cancelled");
  }
  await person.startCustomScan(folder);
  const last = await person.until((progress) => progress.status !== "scanning");
  assert.deepEqual([last.status, last.files_scanned], ["completed", 3000]);
  assert.equal((await person.call("get_scan_history", { limit: 100 })).length, completed + 1);
  await person.startCustomScan(folder);
  assert.equal(await person.driver.end(), 0, "quitting ends a scan in order");
});

test("a scan that only waits for the threat database completes when it is stopped, or another is asked for", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  cloud.trouble = "silent";
  const person = new Person(t);
  const folder = dirname(person.file("Downloads/some.sh", "echo hello"));
  await person.open(cloud.environment);
  await person.startCustomScan(folder);
  const waiting = await person.until(({ cloud_left }) => cloud_left > 0);
  assert.deepEqual([waiting.cloud_left, waiting.status], [1, "scanning"]);
  await person.call("start_scan", { scanType: "quick" });
  await person.until(({ scan_type, cloud_left }) => scan_type === "quick" && cloud_left > 0);
  await person.call("cancel_scan");
  const stopped = await person.until(({ status }) => status !== "scanning");
  assert.deepEqual([stopped.status, stopped.cloud_unchecked], ["completed", stopped.files_scanned]);
  const history = await person.call("get_scan_history");
  assert.deepEqual(history.map(({ scan_type, status }) => [scan_type, status]), [["quick", "completed"], ["custom", "completed"]]);
});

test("however the program dies, no file is lost and every list is true", async (t) => {
  const person = new Person(t);
  const rounds = Number(process.env.ROUNDS ?? 4);
  const padding = "rem padding\r\n".repeat(60_000);
  await person.open();

  /** Dies some moments after the call and starts again. */
  const dieDuring = async (command, args) => {
    person.driver.call(command, args);
    await wait(Math.random() * 40);
    await person.driver.kill();
    await person.open();
  };
  /** The file is either in its place or in quarantine, and the lists say so. */
  const placeOf = async (file, content) => {
    for (let attempt = 0; ; attempt++) {
      const inPlace = existsSync(file) && readFileSync(file, "utf8") === content;
      const listed = (await person.call("get_quarantine_items")).some((item) => item.original_path === file);
      const state = (await person.call("get_findings", { limit: 500 })).find(({ path }) => path === file)?.state;
      if (inPlace !== listed && (state === "quarantined") === listed) return listed ? "quarantine" : "place";
      assert.ok(attempt < 200, JSON.stringify({ file, inPlace, listed, state }));
      await wait(20); // the start settles it beside everything else
    }
  };

  for (let round = 0; round < rounds; round++) {
    const virus = person.file(`Downloads/${round}.com`, eicar);
    await dieDuring("start_scan", { scanType: "quick" });
    await placeOf(virus, eicar);

    const content = suspicious(round) + padding;
    const file = person.file(`Downloads/${round}.bat`, content);
    const id = (await person.quickScan()).threats.find((threat) => threat.path === file).id;
    assert.equal(await placeOf(virus, eicar), "quarantine");
    await dieDuring("quarantine_reported_threat", { threatId: id });
    if ((await placeOf(file, content)) === "place") {
      const again = (await person.quickScan()).threats.find((threat) => threat.path === file).id;
      await person.call("quarantine_reported_threat", { threatId: again });
    }
    const item = (await person.call("get_quarantine_items")).find(({ original_path }) => original_path === file);
    await dieDuring("restore_quarantine_item", { itemId: item.id });
    // The start may go on with it, and be faster.
    if ((await placeOf(file, content)) === "quarantine") await person.driver.call("restore_quarantine_item", { itemId: item.id });
    assert.equal(await placeOf(file, content), "place");
  }
  assert.deepEqual(readdirSync(join(person.home, "Downloads")).filter((name) => name.startsWith(".")), []);
});
