// The program's own update and those of other programs, as the pages ask for them.
import assert from "node:assert/strict";
import { chownSync, copyFileSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { fileURLToPath } from "node:url";
import { CloudService } from "../cloud/service.mjs";
import { Driver, build, needsRoot, privateHome } from "./driver.mjs";

const start = (t, environment) => Driver.start(privateHome(t), environment);

const reference = " Reference QV-[0-9A-F]{6}\\.";
const notChecked = "Could not check for updates. Check your internet connection and try again.";
const notAsExpected = "Quelvane's server did not answer as expected. Try again in a few minutes.";
const unreached = "Could not reach Quelvane. Check your internet connection and try again.";
const says = (sentence, withReference) => new RegExp(`^${sentence}${withReference ? reference : ""}$`);

test("each trouble of the service gives its sentence", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const driver = await start(t, cloud.environment);
  assert.equal((await driver.call("update_check")).ok.phase, "up_to_date");
  assert.deepEqual((await driver.call("get_release_notes")).ok, cloud.releases);
  const [{ path, query, headers }] = cloud.asked.filter((request) => request.path.includes("/update/"));
  assert.equal(path, "/api/v1/desktop/update/darwin/x86_64/0.4.16");
  assert.deepEqual(query, { bundle_type: "executable" });
  assert.match(headers["x-install-id"], /^[0-9a-f-]{36}$/);
  assert.deepEqual(cloud.askedFor("/api/v1/desktop/releases")[0].query, { target: "darwin", arch: "x86_64" });

  for (const [trouble, checkHasReference, notes] of [
    ["down", false, unreached],
    ["busy", true, notAsExpected],
    ["wrong", true, notAsExpected],
  ]) {
    cloud.trouble = trouble;
    const { phase, error } = (await driver.call("update_check")).ok;
    assert.equal(phase, "error", trouble);
    assert.match(error, says(notChecked, checkHasReference), trouble);
    assert.match((await driver.call("get_release_notes")).error, says(notes, true), trouble);
  }
});

test("an account that can't update the program hears who can, and downloads nothing", needsRoot, async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  cloud.release = { version: "9.0.0", program: "not signed", signature: "" };
  const home = privateHome(t);
  const folder = join(home, "program");
  mkdirSync(folder);
  chownSync(home, 2001, 2001);
  const asPlainAccount = fileURLToPath(new URL("as-plain-account", import.meta.url));
  const program = join(folder, "quelvane");
  copyFileSync(join(build, "bin/quelvane-driver"), program);
  const driver = await Driver.start(home, cloud.environment, `exec "${program}"`, asPlainAccount);
  for (const command of ["update_check", "update_download"]) {
    const { phase, blocked } = await driver.result(command);
    assert.equal(phase, "available");
    assert.equal(blocked, "This account may not change Quelvane's program. An administrator can update it.");
  }
  chownSync(folder, 1, 1);
  assert.match((await driver.result("update_check")).blocked, / The account daemon can update it\.$/);
  assert.equal(cloud.askedFor("/programs/9.0.0").length, 0);
  chownSync(folder, 2001, 2001);
  assert.equal((await driver.result("update_download")).blocked, null);
  assert.equal(cloud.askedFor("/programs/9.0.0").length, 1);
});

test("a certificate that nobody vouches for is named", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const driver = await start(t, { QUELVANE_API_BASE_URL: cloud.secureUrl });
  assert.match((await driver.call("update_check")).ok.error, says(notChecked, true));
  assert.match((await driver.call("get_release_notes")).error, /^Could not reach Quelvane securely: .* Reference QV-/);
});

test("other programs are checked when a person asks, and this edition says what it can't", async (t) => {
  const driver = await start(t);
  const call = async (command, args) => {
    const { ok, error } = await driver.call(command, args);
    return ok ?? error;
  };
  const one = { package: "A", forThisUser: false };
  assert.deepEqual(await call("get_software_updates"), { check: null, failed: null, checking: false, updates: [] });
  assert.equal(await call("ignore_software_update", { ...one, ignore: true }), "Check for updates first.");
  const { check, failed } = await call("check_software_updates");
  assert.deepEqual({ ...check, checked_at: "" }, { checked_at: "", winget: null, apps: [], store_apps: 0, unavailable: { kind: "not_windows" } });
  assert.equal(failed, null);
  await driver.line((line) => line.event === "software-checked" && line.payload.checked_at === check.checked_at);
  assert.equal(await call("update_software", one), "Check for updates first.");
  assert.equal(await call("update_all_software"), "Check for updates first.");
  assert.equal(await call("ignore_software_update", { ...one, ignore: true }), "That isn't an app this computer lists.");
  assert.deepEqual((await call("ignore_software_update", { ...one, ignore: false })).updates, []);
  assert.deepEqual((await call("cancel_software_update", one)).updates, []);
  await driver.line((line) => line.event === "software-updates-changed");
});
