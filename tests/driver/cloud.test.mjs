import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { join } from "node:path";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { logOf } from "../files.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";

const reference = / Reference (QV-[0-9A-F]{6})\.$/;
const notTrusted =
  "Could not reach the breached-password service securely: this computer does not trust the certificate on the connection. If your antivirus or your network inspects secure connections, let Quelvane through, or try another network.";
const unreached = "Could not reach the breached-password service. Check your internet connection and try again.";
const notAsExpected = "The breached-password service did not answer as expected. Try again in a few minutes.";

async function startCloud(t) {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  return cloud;
}

async function startProgram(t, environment) {
  const home = privateHome(t);
  const driver = new Driver(home, environment);
  driver.log = () => logOf(home);
  return driver;
}

test("a leaked password is found, and five digits are all that leaves the computer", async (t) => {
  const cloud = await startCloud(t);
  // Through TLS: the stand-in's authority is named to the program.
  const driver = await startProgram(t, { ...cloud.environment, QUELVANE_RANGE_URL: cloud.secureUrl });
  await driver.started();
  const check = (passwordValue) => driver.call("check_password_breach", { passwordValue });
  assert.deepEqual((await check("password")).ok, { breached: true, count: 52_256_179 });
  assert.deepEqual((await check("never seen")).ok, { breached: false, count: 0 });
  const [{ headers, ...asked }] = cloud.askedFor("/range/5BAA6");
  assert.deepEqual(asked, { method: "GET", path: "/range/5BAA6", query: {}, body: "" });
  const { host, ...rest } = headers;
  assert.deepEqual(rest, { "user-agent": "Quelvane-Desktop", accept: "*/*" });
});

test("when a service fails, the person reads one plain sentence, and its code is in the log", async (t) => {
  const cloud = await startCloud(t);
  const { SSL_CERT_FILE, ...environment } = cloud.environment;
  const driver = await startProgram(t, environment);
  await driver.started();
  const range = (text, status = 200) => () => cloud.answer("GET /range/*", () => ({ status, text }));
  const cases = [
    ["down", () => (cloud.trouble = "down"), unreached],
    ["busy", () => (cloud.trouble = "busy"), notAsExpected],
    ["another network's page", () => (cloud.trouble = "wrong"), notAsExpected],
    ["an empty answer", range(""), notAsExpected],
    ["an unreadable count", range("1E4C9B93F3F0682250B6CF8331B7EE68FD8:abc"), notAsExpected],
  ];
  for (const [name, spoil, sentence] of cases) {
    cloud.trouble = undefined;
    spoil();
    const { error } = await driver.call("check_password_breach", { passwordValue: "password" });
    assert.equal(error?.replace(reference, ""), sentence, name);
    assert.match(driver.log(), new RegExp(`${error.match(reference)[1]} breach check: `), name);
  }

  const lookup = () => driver.call("api_lookup_hashes", { hashes: ["a"] });
  cloud.trouble = "busy";
  assert.equal((await lookup()).error, "Hash lookup failed (503 Service Unavailable): busy");
  cloud.trouble = "wrong";
  assert.match((await lookup()).error, /^Parse error: /);
  cloud.trouble = "down";
  assert.match((await lookup()).error, /^Network error: /);
});

test("who signed in is still signed in after a restart, and no log holds the token", async (t) => {
  const cloud = await startCloud(t);
  const home = privateHome(t);
  let driver = await Driver.start(home, cloud.environment);
  await driver.end();
  const token = cloud.signIn(cloud.accounts[0]);
  execFileSync("sqlite3", [join(dataFolder(home), "quelvane.db"), `INSERT INTO settings (key, value) VALUES ('auth_token', '${token}')`]);

  driver = await Driver.start(home, cloud.environment);
  cloud.answer("POST /api/v1/desktop/threat/lookup", ({ headers }) => ({ status: 500, json: headers }));
  const { error } = await driver.call("api_lookup_hashes", { hashes: ["a"] });
  assert.equal(cloud.askedFor("/api/v1/desktop/threat/lookup")[0].headers.authorization, `Bearer ${token}`);
  assert.match(error, /^Hash lookup failed \(500 Internal Server Error\): /);
  assert.ok(!error.includes(token), "also when the service repeats it");
  await driver.end();
  assert.ok(!logOf(home).includes(token));
});

test("a certificate of the service's own making is refused", async (t) => {
  const cloud = await startCloud(t);
  const { SSL_CERT_FILE, ...environment } = cloud.environment;
  const driver = await startProgram(t, { ...environment, QUELVANE_RANGE_URL: cloud.secureUrl });
  await driver.started();
  const { error } = await driver.call("check_password_breach", { passwordValue: "password" });
  assert.equal(error.replace(reference, ""), notTrusted);
  assert.deepEqual(cloud.asked.filter(({ path }) => path.startsWith("/range/")), []);
});

test("nothing goes to another computer in plain http", async (t) => {
  const driver = await startProgram(t, { QUELVANE_API_BASE_URL: "http://service.quelvane.invalid" });
  assert.equal((await driver.started()).failed, "Failed to init API client: the service's address must begin with https://");
});

test("a build without a service says so, and blames no connection", async (t) => {
  const driver = await startProgram(t);
  const noService = "This build of Quelvane has no cloud service yet, so this does not work.";
  assert.equal((await driver.call("has_cloud_service")).ok, false);
  assert.equal((await driver.call("update_check")).ok.error, noService);
  assert.equal((await driver.call("sign_in")).error, noService);
  assert.equal((await driver.call("open_account_page")).error, noService);
  assert.equal((await driver.call("fleet_enroll", { enrollmentKey: "marlow" })).error, noService);
});

test("pages can ask what the service offers, and a silent service delays no end", async (t) => {
  const cloud = await startCloud(t);
  const driver = await startProgram(t, cloud.environment);
  await driver.started();
  const currentVersion = "1.0 & more=";
  assert.equal((await driver.call("api_check_model_update", { currentVersion })).ok.version, "2026.12.1");
  assert.deepEqual(cloud.askedFor("/api/v1/desktop/models/latest")[0].query, { current: currentVersion });
  assert.equal((await driver.call("api_check_signature_update", { currentVersion: "2026.12.1" })).ok, null);

  cloud.trouble = "silent";
  driver.call("api_lookup_hashes", { hashes: ["a"] });
  while (cloud.askedFor("/api/v1/desktop/threat/lookup").length === 0) await new Promise(setImmediate);
  const start = Date.now();
  assert.equal(await driver.end(), 0);
  assert.ok(Date.now() - start < 10_000, "the request would have waited for 30 seconds");
});
