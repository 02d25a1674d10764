// A version finds a newer one, puts it in its own place, and comes back as it.
import assert from "node:assert/strict";
import { execFileSync, spawnSync } from "node:child_process";
import { copyFileSync, mkdirSync, readdirSync, readFileSync, readlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { makeTwoVersions, newer, older, sign } from "../two_versions.mjs";
import { Window, until } from "./window.mjs";

/** The processes that run this very file, or one that stood in its place. */
function running(program) {
  return readdirSync("/proc").filter((pid) => {
    try {
      return /^\d+$/.test(pid) && readlinkSync(`/proc/${pid}/exe`).startsWith(program);
    } catch {
      return false; // it has ended, or is another's
    }
  });
}

async function end(program) {
  for (const pid of running(program)) process.kill(Number(pid));
  await until("the program has ended", () => running(program).length === 0);
}

/** The same bytes with one text in place of another that is as long. */
function replaced(bytes, text, by) {
  return Buffer.from(bytes.toString("latin1").replace(text, by), "latin1");
}

/** False where the system allows no mounts. */
function makeReadOnly(folder) {
  const mount = (...args) => spawnSync("mount", args).status === 0;
  return mount("--bind", folder, folder) && mount("-o", "remount,ro,bind", folder);
}

test("a newer version is found, fetched, verified and put in, and tells what is new", async (t) => {
  makeTwoVersions();
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const home = privateHome(t);
  const place = join(home, "programs");
  const program = join(place, "quelvane");
  mkdirSync(place);
  copyFileSync(older.program, program);
  t.after(() => end(program));

  const open = () => Window.open(t, home, cloud.environment, program);
  const first = await open();
  await first.shows(`v${older.version}`);
  await first.click("//a[contains(., \"What's new\")]");
  await first.shows("It is the latest, as of");

  const notes = "## New\n\n- **Backups.** Keep versions of a file.";
  const offer = (version, bytes, signature) => {
    cloud.release = { version, notes, pub_date: "2026-12-30T10:00:00Z", program: bytes, signature };
  };
  const isUntouched = () => {
    assert.ok(readFileSync(program).equals(readFileSync(older.program)));
    assert.deepEqual(readdirSync(place), ["quelvane"]);
  };

  const lacking = join(home, "lacking");
  writeFileSync(lacking, replaced(readFileSync(newer.program), "gtk_window_set_titlebar", "gtk_window_set_titlebor"), { mode: 0o755 });
  const { stderr } = spawnSync(lacking, ["--update-service"], { encoding: "utf8" });
  assert.match(stderr, /undefined symbol: gtk_window_set_titlebor/, "the try shows a library that is too old");
  writeFileSync(lacking, replaced(readFileSync(newer.program), "libwebkit2gtk-4.1.so.0", "libwebkit2gtk-4.1.so.9"));
  offer("0.4.18", readFileSync(lacking), sign(newer.program, "0.4.18"));
  await first.click("//button[.='Check for updates']");
  await first.click("//button[.='Update now']");
  await first.shows("The update did not download or did not verify, so nothing was installed.");
  isUntouched();

  offer("0.4.19", readFileSync(lacking), sign(lacking, "0.4.19"));
  await first.call("update_check");
  await first.click("//button[.='Update now']");
  await first.click("//button[.='Restart & update']");
  await first.shows("The new version does not run on this computer, so it was not installed.");
  isUntouched();

  offer(newer.version, readFileSync(newer.program), sign(newer.program, newer.version));
  await first.click("//button[.='Restart & update']");
  await first.shows(`Version 0.4.19 is no longer offered, so it was not installed. Version ${newer.version} is`);
  await first.click("//button[.='Update now']");
  await first.shows("is downloaded and verified.");
  if (makeReadOnly(place)) {
    await first.click("//button[.='Restart & update']");
    await first.shows("nothing can be written to its folder");
    isUntouched();
    execFileSync("umount", [place]);
  }

  await first.click("//button[.='Restart & update']");
  await until("the new version runs", () => {
    const [pid] = running(program);
    return readFileSync(program).equals(cloud.release.program) && readlinkSync(`/proc/${pid}/exe`) === program;
  });
  assert.deepEqual(readdirSync(place), ["quelvane"], "nothing is left beside it");
  await end(program); // the new version has the old one's number, and no WebDriver
  await first.close();

  const second = await open();
  await second.shows(`v${newer.version}`);
  await second.shows(`Updated to version ${newer.version}`);
  await second.shows("Keep versions of a file.");
  await second.click("//button[.='Got it']");
  await until("the dialog is gone", async () => !(await second.text()).includes("Updated to version"));
  await second.close();
  const third = await open();
  await third.click("//a[.='Settings']");
  await third.shows("Installed version");
  assert.ok(!(await third.text()).includes("Updated to version"));
});
