import assert from "node:assert/strict";
import { execFileSync, spawnSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import test from "node:test";
import { eicar, suspiciousScript } from "../files.mjs";
import { build, privateHome } from "./driver.mjs";

/** Packs the test file into a ZIP, that into another, and so on. */
const nestedArchives = `
import io, sys, zipfile
folder, content = sys.argv[1], sys.argv[2].encode()
for depth in (1, 2, 3):
    archive = io.BytesIO()
    with zipfile.ZipFile(archive, "w", zipfile.ZIP_DEFLATED) as packed:
        packed.writestr("inner.zip" if depth > 1 else "test.com", content)
    content = archive.getvalue()
    open(f"{folder}/deep{depth}.zip", "wb").write(content)
`;

test("--scan tells the verdict on every file of a folder", (t) => {
  const home = privateHome(t);
  const folder = join(home, "files");
  mkdirSync(folder);
  const files = {
    "test.com": eicar,
    "run.bat": "@echo off\r\n" + suspiciousScript,
    "comment.bat": "@echo off\r\nrem " + suspiciousScript,
    "README.txt": "All your files have been encrypted. To pay the ransom, open our .onion site with your personal id in bitcoin.",
    "notes.txt": "Buy milk.",
  };
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  execFileSync("python3", ["-c", nestedArchives, folder, eicar]);

  const output = execFileSync(join(build, "bin/quelvane-driver"), ["--scan", folder], { env: { HOME: home }, encoding: "utf8" });
  const verdicts = output.trimEnd().split("\n").map((line) => line.split("\t"));
  assert.deepEqual(Object.fromEntries(verdicts.map(([verdict, name, path]) => [basename(path), `${verdict} ${name}`.trim()])), {
    "test.com": "malicious Malware.Known.Signature",
    "deep1.zip": "malicious Malware.Known.Signature",
    "deep2.zip": "malicious Malware.Known.Signature",
    "deep3.zip": "not looked inside",
    "run.bat": "suspicious YARA.Suspicious.Batch.Download",
    "comment.bat": "clean",
    "README.txt": "suspicious YARA.Ransomware.FileExtension.Warning",
    "notes.txt": "clean",
  });
});

const ownMounts = spawnSync("unshare", ["-Urm", "true"]).status === 0;
test("a scan stays on this computer's disks", { skip: !ownMounts && "no mounts of one's own here" }, (t) => {
  const home = privateHome(t);
  const folder = join(home, "files");
  mkdirSync(join(folder, "system/proc"), { recursive: true });
  writeFileSync(join(folder, "system/notes.txt"), "Buy milk.");
  // As where a second system lies in a folder. The mount is seen by the command alone.
  const command = 'mount --bind /proc "$0/system/proc" && exec "$1" --scan "$0"';
  const output = execFileSync("unshare", ["-Urm", "sh", "-c", command, folder, join(build, "bin/quelvane-driver")], { env: { ...process.env, HOME: home }, encoding: "utf8" });
  assert.equal(output, `clean\t\t${folder}/system/notes.txt\n`);
});
