import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { join } from "node:path";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { until } from "../until.mjs";
import { Driver, dataFolder, privateHome } from "./driver.mjs";
import { PrivateKeyring } from "./keyring.mjs";

/** A service, a keychain and a home; start() opens the program there, as often as a test wants. */
async function prepare(t) {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const keyring = await PrivateKeyring.start(t);
  await keyring.unlock();
  const home = privateHome(t);
  const start = () => Driver.start(home, { ...cloud.environment, ...keyring.session });
  return { cloud, home, keyring, start };
}

/** The address that the next sign-in opens in the browser. */
async function opened(driver) {
  const before = driver.lines.length;
  return (await driver.line((line) => line.opened && driver.lines.indexOf(line) >= before)).opened;
}

/** Signs in, with a browser that goes wherever it is sent. */
async function signIn(driver) {
  const address = opened(driver);
  const answer = driver.call("sign_in");
  await fetch(await address);
  return answer;
}

const tokens = (cloud) => [...cloud.sessions.keys()];

function stands(text, folder) {
  try {
    return execFileSync("grep", ["-rlaF", text, folder], { encoding: "utf8" });
  } catch {
    return "";
  }
}

test("a sign-in lasts until the sign-out, and its token is nowhere to be read", async (t) => {
  const { cloud, home, start } = await prepare(t);
  const first = await start();
  assert.equal((await first.call("get_user_profile")).ok, null);
  const { ok: profile } = await signIn(first);
  const { avatar, ...person } = profile;
  assert.deepEqual(person, { user_id: "7", name: "Anna Example", email: "anna@example.org", provider: "email", ends_with_program: false });
  assert.match(avatar, /^data:image\/png;base64,/);
  await until("the sign-in is noted", () => cloud.askedFor("/api/v1/auth/login-log").length === 1);
  const [{ body, headers }] = cloud.askedFor("/api/v1/auth/login-log");
  const [token] = tokens(cloud);
  assert.equal(headers.authorization, `Bearer ${token}`);
  assert.deepEqual(Object.keys(body), ["device_name", "os_info", "platform", "provider"]);
  await first.end();

  const second = await start();
  assert.equal((await second.call("api_is_authenticated")).ok, true);
  assert.equal((await second.call("auth_check")).ok, true);
  assert.deepEqual((await second.call("get_user_profile")).ok, profile);
  assert.equal((await second.call("account_two_factor_status")).ok, true);
  assert.equal(stands(token, home), "");

  assert.equal((await second.call("auth_logout")).ok, null);
  assert.deepEqual(tokens(cloud), []);
  assert.equal((await second.call("auth_check")).ok, false);
  assert.equal((await second.call("get_user_profile")).ok, null);
  await second.end();
  assert.equal(stands("anna@example.org", dataFolder(home)), "");
});

test("a new sign-in takes the place of the one before", async (t) => {
  const { cloud, start } = await prepare(t);
  const driver = await start();
  const cancelled = { error: "Sign-in cancelled." };
  const ended = async (call) => (({ error }) => ({ error }))(await call);

  const waiting = driver.call("sign_in");
  const firstAddress = await driver.line((line) => line.opened);
  await signIn(driver);
  const [mine] = tokens(cloud);
  assert.deepEqual(await ended(waiting), cancelled);
  await assert.rejects(fetch(firstAddress.opened), "its port is closed");

  const address = opened(driver);
  const given_up = driver.call("sign_in");
  await address;
  assert.equal((await driver.call("sign_in_cancel")).ok, null);
  assert.deepEqual(await ended(given_up), cancelled);
  assert.equal((await driver.call("auth_check")).ok, true);

  await signIn(driver);
  await until("the first sign-in has ended", () => !cloud.sessions.has(mine));
});

test("a sign-in that can't be stored fails whole, and the one before stays", async (t) => {
  const { cloud, home, start } = await prepare(t);
  const driver = await start();
  await signIn(driver);
  const [mine] = tokens(cloud);
  const statements = `CREATE TRIGGER full BEFORE INSERT ON settings WHEN NEW.key = 'user_name'
                      BEGIN SELECT RAISE(ABORT, 'no room'); END`;
  await driver.result("change_store", { statements });
  cloud.accounts[0] = { ...cloud.accounts[0], id: 8, name: "Bo" };
  assert.match((await signIn(driver)).error, /^The sign-in could not be saved on this computer: .*no room/);
  await until("one sign-in is left", () => tokens(cloud).length === 1);
  assert.deepEqual(tokens(cloud), [mine]);
  assert.match((await driver.call("auth_logout")).error, /no room/);
  assert.equal((await driver.call("get_user_profile")).ok.user_id, "7");
  assert.deepEqual(tokens(cloud), [mine]);
});

test("a slow sign-in doesn't undo a sign-out", async (t) => {
  const { cloud, start } = await prepare(t);
  const driver = await start();
  await signIn(driver);
  const slow = opened(driver);
  const answer = driver.call("sign_in");
  const { headers } = await fetch(await slow, { redirect: "manual" });
  cloud.trouble = "slow"; // the picture takes its time
  await fetch(headers.get("location"));
  await until("the picture is asked for", () => cloud.askedFor("/pictures/7.png").length === 2);
  assert.equal((await driver.call("auth_logout")).ok, null);
  assert.equal((await answer).error, "Sign-in cancelled.");
  assert.equal((await driver.call("auth_check")).ok, false);
  await until("no sign-in is left", () => cloud.sessions.size === 0);
});

test("without a keychain a sign-in ends with the program, and its token is nowhere to be read", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const home = privateHome(t);
  const first = await Driver.start(home, cloud.environment);
  const { ok: profile } = await signIn(first);
  assert.equal(profile.ends_with_program, true);
  assert.deepEqual((await first.call("get_user_profile")).ok, profile);
  assert.equal((await first.call("auth_check")).ok, true);
  const [token] = tokens(cloud);
  assert.equal(stands(token, home), "");
  await first.end();
  assert.equal(stands(token, home), "");

  const second = await Driver.start(home, cloud.environment);
  assert.equal((await second.call("auth_check")).ok, false);
  assert.equal((await second.call("get_user_profile")).ok, null);
  assert.equal((await signIn(second)).ok.user_id, profile.user_id);
  assert.equal((await second.call("auth_logout")).ok, null);
  assert.equal((await second.call("auth_check")).ok, false);
});

test("a sign-in that a locked keychain hid is ended by the next one", async (t) => {
  const { cloud, keyring, start } = await prepare(t);
  const first = await start();
  await signIn(first);
  const [hidden] = tokens(cloud);
  await first.end();
  await keyring.lock();
  const second = await start();
  assert.equal((await second.call("auth_check")).ok, false);
  await keyring.unlock();
  await signIn(second);
  await until("the hidden sign-in has ended", () => !cloud.sessions.has(hidden));
  assert.equal(tokens(cloud).length, 1);
});

test("a picture comes through https alone, also when its address leads elsewhere", async (t) => {
  const { cloud, home, start } = await prepare(t);
  const driver = await start();
  await signIn(driver);
  const picture = (text) => () => ({ text, headers: { "Content-Type": "image/png" } });
  const moved = (to) => () => ({ status: 302, text: "", headers: { Location: to } });
  const largest = 512 * 1024;
  const cases = [
    ["moved", moved("/pictures/7.png"), true],
    ["moved-to-http", moved(`${cloud.url}/pictures/7.png`), false],
    ["largest", picture(Buffer.alloc(largest)), true],
    ["too-large", picture(Buffer.alloc(largest + 1)), false],
  ];
  for (const [name, answer, shown] of cases) {
    cloud.answer(`GET /pictures/${name}`, answer);
    const address = `${cloud.secureUrl}/pictures/${name}`;
    await driver.result("change_store", { statements: `UPDATE settings SET value = '${address}' WHERE key = 'user_avatar'` });
    const { avatar } = (await driver.call("get_user_profile")).ok;
    assert.equal(avatar.startsWith("data:image/png;base64,"), shown, name);
  }
});

test("a sign-in with a password lasts until the program ends", async (t) => {
  const { cloud, start } = await prepare(t);
  const driver = await start();
  const login = (password) => driver.call("api_login", { email: "anna@example.org", password });
  assert.match((await login("wrong")).error, /^Login failed \(401 Unauthorized\): .*do not match/);
  assert.equal((await driver.call("api_is_authenticated")).ok, false);
  assert.equal((await login("correct horse")).ok, "Anna Example");
  assert.equal((await driver.call("api_is_authenticated")).ok, true);
  assert.equal((await driver.call("auth_check")).ok, false);
  assert.equal((await driver.call("account_two_factor_status")).ok, null);
  assert.equal(cloud.askedFor("/api/v1/user/profile").length, 0);
  await driver.call("api_logout");
  assert.equal((await driver.call("api_is_authenticated")).ok, false);
});
