// What leaves the computer when something goes wrong with somebody's files: never a part of their names.
import assert from "node:assert/strict";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { eicar, logOf } from "../files.mjs";
import { until } from "../until.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";

/** Nothing else that is sent has two of its letters side by side. */
const secret = "qzqzqz";
const traceOfSecret = /qz|zq/i;

const marks =
  `' ’ '' " “ ” \` ( ) [ ] { } {0} < > [path] : :: ; , . .. - – — _ ~ * ? | \\ \\\\ ! # % %2F %s $(x) & = + @ @x.org ^ « » ‹ › „ ‚ ′ ″ ¿ § ™ ⁄ ∕ ⧸`.split(" ");
const words = [" in ", " to ", " is called ", ": ", ", ", "; ", " (os error 2)", "http:", "C:\\", "token=", "Bearer "];
const hidden = ["\n", "\r\n", "\t", " ", "  ", "\u00a0", "\u2003", "\u2028", "\u0001", "\u001b[31m", "\u200f", "\u202e", "\ufeff"];
const others = ["🧨", "👩‍👩‍👧", "é", "e\u0301", "ß", "אב", "مل", "中文", "…", "→", "°", "\u{10ffff}", secret.repeat(38)];
const bytes = ["ff", "c3", "80", "eda080", "f09f", "fffe", "c080"].map((hex) => Buffer.from(hex, "hex"));
const odd = [...marks, ...words, ...hidden, ...others, ...bytes].map((piece) => Buffer.from(piece));

/** "qz'qz.qz'": odd within, in its ending and at its end. */
const nameWith = (piece) =>
  piece.length > 100 ? piece : Buffer.concat([Buffer.from("qz"), piece, Buffer.from("qz.qz"), piece]);

/** A harmful file of each odd name, in an odd folder of its own. */
function fill(place) {
  for (const piece of odd) {
    const folder = Buffer.concat([Buffer.from(`${place}/`), nameWith(piece)]);
    mkdirSync(folder, { recursive: true });
    writeFileSync(Buffer.concat([folder, Buffer.from("/"), nameWith(piece)]), eicar);
  }
}

test("a hundred odd names stay here when their files can't be quarantined, restored, backed up or deleted", async (t) => {
  assert.ok(odd.length >= 100, `${odd.length}`);
  const home = privateHome(t);
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const fixed = join(home, `${secret} fixed`);
  const loose = join(home, `${secret} loose`);
  fill(fixed);
  fill(loose);
  const unchangeable = `mount --bind "$HOME/${secret} fixed" "$HOME/${secret} fixed"; mount -o remount,bind,ro "$HOME/${secret} fixed"`;
  const start = () => Driver.start(home, cloud.environment, unchangeable);

  const driver = await start();
  const scan = async (folder) => {
    driver.send({ answer: folder });
    await driver.result("start_custom_scan");
    return until("the scan ends", async () => {
      const progress = await driver.result("get_scan_progress");
      return progress.status === "completed" && progress;
    });
  };
  const { threats } = await scan(fixed);
  assert.equal(threats.length, odd.length);
  await scan(loose);
  const items = await driver.result("get_quarantine_items");
  assert.equal(items.length, odd.length);

  const fails = async (command, args) => assert.ok((await driver.call(command, args)).error, command);
  for (const { id, path } of threats) {
    await fails("quarantine_reported_threat", { threatId: id });
    await fails("delete_detection_file", { id });
    await fails("backup_file", { path: `${path}/none` });
  }
  // Nothing comes back to where a file stands in the place of its folder, and no folder is deleted as a file.
  rmSync(loose, { recursive: true });
  writeFileSync(loose, "");
  for (const { id } of items) await fails("restore_quarantine_item", { itemId: id });
  const vault = join(dataFolder(home), "quarantine_vault");
  for (const { id } of items) {
    rmSync(join(vault, `${id}.vault`));
    mkdirSync(join(vault, `${id}.vault/in the way`), { recursive: true });
    await fails("delete_quarantine_item", { itemId: id });
  }
  await driver.end();
  await start();
  const told = () => {
    const counts = {};
    for (const { message, count } of cloud.problems.flatMap(({ errors }) => errors))
      counts[message] = (counts[message] ?? 0) + count;
    return counts;
  };
  await until("the reports are sent", () => Object.keys(told()).length > 1);
  assert.deepEqual(told(), {
    ["Failed to quarantine [path]: Quarantine error: Could not remove [path]: Read-only file system (os error 30). " +
    "It may be in use; close the program using it and try again."]: odd.length,
    "Not settled since the last run: Quarantine error: Failed to delete vault file: Is a directory (os error 21)": 1,
  });
  assert.doesNotMatch(JSON.stringify(cloud.asked), traceOfSecret);
  assert.match(logOf(home), traceOfSecret, "the log has the names");
});
