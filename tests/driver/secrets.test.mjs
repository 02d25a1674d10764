import assert from "node:assert/strict";
import { readFileSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { Driver, dataFolder, privateHome } from "./driver.mjs";
import { PrivateKeyring } from "./keyring.mjs";

const started = (home, keyring) => Driver.start(home, keyring.session);

function save(driver, siteName, passwordValue) {
  return driver.call("save_password_entry", {
    id: siteName, siteName, siteUrl: "", username: "", passwordValue, notes: "", category: "",
  });
}

async function keepsAPassword(home, keyring) {
  const first = await started(home, keyring);
  assert.equal((await save(first, "bank", "geheim")).ok, null);
  await first.end();
  const second = await started(home, keyring);
  assert.equal((await second.call("get_password", { id: "bank" })).ok, "geheim");
  await second.end();
}

const refused = "The password vault cannot be opened: the Keychain refused: ";

test("one process seals, another opens, and a keyring that is locked costs nothing", async (t) => {
  const keyring = await PrivateKeyring.start(t);
  const home = privateHome(t);

  const onFreshAccount = await started(home, keyring);
  assert.equal((await save(onFreshAccount, "bank", "x")).error, refused + "it is not set up for this account");
  await onFreshAccount.end();

  await keyring.unlock();
  await keepsAPassword(home, keyring);

  await keyring.lock();
  const whileLocked = await started(home, keyring);
  assert.equal((await whileLocked.call("get_password", { id: "bank" })).error, refused + "it is locked");
  assert.equal((await save(whileLocked, "bank", "other")).error, refused + "it is locked");
  assert.equal((await whileLocked.call("list_passwords")).ok.length, 1);
  assert.equal(await keyring.keys(), 1);
  await keyring.unlock();
  assert.match((await whileLocked.call("get_password", { id: "bank" })).error, /locked/, "until the next start");
  await whileLocked.end();

  const third = await started(home, keyring);
  assert.equal((await third.call("get_password", { id: "bank" })).ok, "geheim");
  assert.equal(await keyring.keys(), 1);
  await third.end();
});

test("KDE's wallet is used where the login opened it, and nobody is asked to open it", async (t) => {
  const keyring = await PrivateKeyring.start(t);
  const home = privateHome(t);
  for (const state of ["closed", "refused"]) {
    await keyring.giveWayToWallet(state);
    const locked = await started(home, keyring);
    assert.equal((await save(locked, "bank", "x")).error, refused + "it is locked", state);
    await locked.end();
  }

  await keyring.giveWayToWallet("open");
  await keepsAPassword(home, keyring);
});

test("processes that start at once share one key", async (t) => {
  const keyring = await PrivateKeyring.start(t);
  await keyring.unlock();
  const drivers = await Promise.all(Array.from({ length: 4 }, () => started(privateHome(t), keyring)));
  assert.equal(await keyring.keys(), 1);
  await Promise.all(drivers.map((driver) => driver.end()));
});

test("a keychain that never answers is given up after 5 seconds", async (t) => {
  const keyring = await PrivateKeyring.start(t);
  await keyring.unlock();
  keyring.fallSilent();
  const driver = await started(privateHome(t), keyring);
  assert.match((await save(driver, "bank", "x")).error, /the Keychain did not answer within 5 seconds$/);
  assert.equal(await driver.end(), 0);
});

/** Every file below the folder, with its path. */
function filesBelow(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? filesBelow(path) : entry.isFile() ? [path] : [];
  });
}

test("logins come in from other programs, go out the same, and lie nowhere in the clear", async (t) => {
  const layouts = [
    'name,url,username,password,note\r\n"Shop, Inc.",https://shop.example,ann,  pass-one ,"two\nlines"\r\n,https://nameless.example,ann,x,\r\n',
    'folder,favorite,type,name,notes,fields,reprompt,login_uri,login_username,login_password,login_totp\n,,login,Bank,"says ""hi""",,0,https://bank.example,bob,"pass,""two""",\n',
    ' Title ,WEBSITE,Email,Password,OTPAuth\rmail,https://mail.example,eve@mail.example,"päss\rthree",\rempty,,,  ,\r',
  ];
  const passwords = ['pass,"two"', "päss\rthree", "  pass-one "];

  const keyring = await PrivateKeyring.start(t);
  await keyring.unlock();
  const home = privateHome(t);
  const driver = await started(home, keyring);
  for (const csvContent of layouts) assert.equal((await driver.call("import_passwords_csv", { csvContent })).ok, 1);

  const listed = (await driver.call("list_passwords")).ok;
  assert.deepEqual(
    listed.map((entry) => [entry.site_name, entry.site_url, entry.username, entry.notes]),
    [
      ["Bank", "https://bank.example", "bob", 'says "hi"'],
      ["mail", "https://mail.example", "eve@mail.example", ""],
      ["Shop, Inc.", "https://shop.example", "ann", "two\nlines"],
    ],
  );
  const opened = await Promise.all(listed.map(({ id }) => driver.call("get_password", { id })));
  assert.deepEqual(opened.map((answer) => answer.ok), passwords);

  const exported = (await driver.call("export_passwords_csv")).ok;
  const other = await started(privateHome(t), keyring);
  assert.equal((await other.call("import_passwords_csv", { csvContent: exported })).ok, 3);
  assert.equal((await other.call("export_passwords_csv")).ok, exported);
  await Promise.all([driver.end(), other.end()]);

  const entries = join(dataFolder(home), "password_vault");
  assert.equal(statSync(entries).mode & 0o777, 0o700);
  assert.equal(readdirSync(entries).length, 3);
  for (const file of filesBelow(home)) {
    const content = readFileSync(file);
    for (const password of passwords) assert.equal(content.includes(password.trim()), false, file);
    if (file.startsWith(entries)) assert.equal(statSync(file).mode & 0o777, 0o600);
  }
});
