// What fills the disk, and what of it may be deleted.
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import test from "node:test";
import { putFile } from "../files.mjs";
import { Driver, privateHome } from "./driver.mjs";
import { onDrive } from "./mounts.mjs";

class Person {
  constructor(t) {
    // Not below the project: in a folder of our name no search looks at anything.
    this.home = privateHome(t, join(homedir(), ".cache"));
  }

  file(path, content) {
    return putFile(this.home, path, content);
  }

  async open() {
    this.driver = await Driver.start(this.home);
  }

  /** A command that must succeed. */
  call(command, args) {
    return this.driver.result(command, args);
  }

  async refusal(command, args) {
    return (await this.driver.call(command, args)).error;
  }
}

const large = (character) => character.repeat(100 * 1024);

test("duplicates are found in the person's own folders, whatever these are called, and stay", async (t) => {
  const person = new Person(t);
  person.file(".config/user-dirs.dirs", 'XDG_DOCUMENTS_DIR="$HOME/Dokumente"\n');
  const files = [
    person.file("Dokumente/Briefe/film", large("f")),
    person.file("Movies/film", large("f")),
    person.file("Documents/film", large("f")), // an old folder, which is not theirs any more
  ];
  person.file("Dokumente/small", "1234");
  person.file("Movies/small", "1234");
  await person.open();
  const found = await person.call("find_duplicate_files", { choose: false });
  assert.deepEqual(found.roots, [join(person.home, "Dokumente"), join(person.home, "Movies")]);
  assert.deepEqual(
    found.groups.map((group) => group.files.map(({ path }) => path).sort()),
    [files.slice(0, 2)],
  );
  assert.equal(found.looked_at, 4);
  assert.ok(
    person.driver.lines.some(({ event, payload }) => event === "files://progress" && payload.tool === "duplicates"),
  );

  const [kept, copy] = found.groups[0].files.map(({ id }) => id);
  const ids = [copy, "0123456789abcdef"];
  assert.deepEqual(await person.call("delete_found_files", { tool: "duplicates", ids }), {
    deleted: [],
    not_deleted: [
      { id: copy, why: "Only a file on this computer's own drives is deleted from here." },
      { id: ids[1], why: "It is no longer on the list. Look again first." },
    ],
    freed_bytes: 0,
  });
  const all = await person.call("delete_found_files", { tool: "duplicates", ids: [kept, copy] });
  assert.deepEqual(
    new Set(all.not_deleted.map(({ why }) => why)),
    new Set(["Every copy was chosen: one is always kept."]),
  );
  assert.ok(files.every(existsSync));
  const folder = { kind: "duplicate_files", id: copy };
  assert.equal(await person.refusal("open_folder", folder), "That is not a folder on this computer.");
});

test("one search of a kind runs at a time, and ends when people stop it or quit", onDrive, async (t) => {
  const person = new Person(t);
  await person.open();
  const search = () => person.driver.call("find_large_files", { drive: "/", minMb: 5120 });
  const running = search();
  await person.driver.line(({ event }) => event === "files://progress");
  assert.equal((await search()).error, "This search is already running: wait for it, or stop it.");
  await person.call("stop_file_search", { tool: "large" });
  assert.equal((await running).ok.stopped, true);

  await person.call("stop_file_search", { tool: "large" }); // with no search to hear of it
  const before = person.driver.lines.length;
  void search();
  await person.driver.line((line) => line.event && person.driver.lines.indexOf(line) >= before);
  await person.driver.end();
  const answer = person.driver.lines.slice(before).find(({ ok }) => ok);
  assert.ok(!answer || answer.ok.stopped, "it did not wait for the whole disk");
});

test("what may not be searched or deleted is refused with a sentence, and the tool is free again", async (t) => {
  const person = new Person(t);
  await person.open();
  const choose = async (answer) => {
    person.driver.send({ answer });
    return person.driver.call("find_duplicate_files", { choose: true });
  };
  assert.equal((await choose(person.home)).error, "Only a folder on this computer's own drives is looked in.");
  assert.equal((await choose(null)).ok, null);
  const id = "0".repeat(16);
  for (const [command, args, sentence] of [
    [
      "find_duplicate_files",
      { choose: false },
      "This computer did not say where your folders are: choose a folder instead.",
    ],
    ["find_large_files", { drive: "/", minMb: 200 }, "That is not one of the sizes offered."],
    ["find_large_files", { drive: "/home/nobody", minMb: 50 }, "That is not one of this computer's drives."],
    ["stop_file_search", { tool: "Large" }, "That is not one of Performance's file tools."],
    ["delete_found_files", { tool: "Large", ids: [id] }, "That is not one of Performance's file tools."],
    ["delete_found_files", { tool: "large", ids: [] }, "Those are not files on this list."],
    ["delete_found_files", { tool: "large", ids: Array(1001).fill(id) }, "Those are not files on this list."],
    ["delete_found_files", { tool: "large", ids: [`${id}0`] }, "Those are not files on this list."],
    ["delete_found_files", { tool: "large", ids: ["g".repeat(16)] }, "Those are not files on this list."],
  ])
    assert.equal(await person.refusal(command, args), sentence, JSON.stringify(args).slice(0, 80));
  const { not_deleted } = await person.call("delete_found_files", { tool: "large", ids: Array(1000).fill(id) });
  assert.equal(not_deleted.length, 1000);
});

test("a browser's cache is emptied, and only as deep as it was measured", async (t) => {
  const person = new Person(t);
  const cache = ".cache/google-chrome/Default/Cache";
  const near = person.file(`${cache}/1/2/3/near`, "12345");
  const deep = person.file(`${cache}/1/2/3/4/deep`, "12345");
  await person.open();
  const browsers = [
    { browser: "Google Chrome", cache_size_bytes: 5, cache_paths: [join(person.home, cache)], found: true },
    { browser: "Mozilla Firefox", cache_size_bytes: 0, cache_paths: [], found: false },
  ];
  assert.deepEqual(await person.call("scan_browsers"), browsers);
  const nothing = { cleaned_bytes: 0, files_removed: 0, files_left: 0, bytes_left: 0 };
  for (const browser of ["google chrome", "Mozilla Firefox"])
    assert.deepEqual(await person.call("clean_browser", { browser }), { browser, ...nothing });
  const cleaned = await person.call("clean_browser", { browser: "Google Chrome" });
  assert.deepEqual(cleaned, { browser: "Google Chrome", ...nothing, cleaned_bytes: 5, files_removed: 1 });
  assert.deepEqual([near, dirname(near), deep].map(existsSync), [false, true, true]);
});

test("a drive has the room that df tells, and its largest folders can be opened", onDrive, async (t) => {
  const person = new Person(t);
  await person.open();
  const [disk] = await person.call("get_disk_drives");
  const df = execFileSync("df", ["-B1", "--output=size,avail", disk.drive], { encoding: "utf8" });
  const [size, free] = df.split("\n")[1].trim().split(/\s+/).map(Number);
  assert.equal(disk.drive, "/");
  assert.equal(disk.total_bytes, size);
  assert.ok(Math.abs(disk.free_bytes - free) < 2 ** 30, "others write meanwhile");

  const onDisk = (await person.call("analyze_disk_usage", { root: "/" })).top_folders.map(({ name }) => name);
  assert.ok(!onDisk.includes("proc"), "its files are views of the memory");

  for (let i = 1; i <= 17; i++) person.file(`sizes/${i}/file`, "x".repeat(i));
  person.file("sizes/deep/below/file", "x".repeat(99));
  person.file("sizes/file", "x".repeat(99));
  const root = join(person.home, "sizes/");
  const analysed = await person.call("analyze_disk_usage", { root });
  assert.equal(analysed.drive, root);
  assert.equal(analysed.total_bytes, size);
  const largest = Array.from({ length: 15 }, (_, at) => 17 - at);
  assert.deepEqual(
    analysed.top_folders,
    largest.map((bytes) => ({ path: `${root}${bytes}`, name: `${bytes}`, size_bytes: bytes })),
  );
  const open = (name) => person.refusal("open_folder", { kind: "disk", id: `${root}${name}` });
  assert.equal(await open(17), "That is not a folder on this computer.");
  assert.equal(await open(2), "That item is no longer listed. Check again, then open its folder.");
});
