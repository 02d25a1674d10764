// A company cuts the computer off, and web protection stops sites: what people see of the protection service's work.
import assert from "node:assert/strict";
import { execFile } from "node:child_process";
import test from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { promisify } from "node:util";
import { CloudService } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { ProtectionService } from "../protection_service/service.mjs";
import { Window, environmentOf, program, until } from "./window.mjs";

async function start(t) {
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const home = privateHome(t);
  const window = await Window.open(t, home, { ...cloud.environment, ...service.environment });
  await window.splashIsGone();
  const openPage = (page) =>
    promisify(execFile)(program, [`quelvane.desktop:open/${page}`], { env: environmentOf(home), timeout: 120_000 });
  return { service, cloud, window, openPage };
}

const type = (window, text) =>
  window.run((text) => {
    const field = document.querySelector(".field.code");
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(field, text);
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }, text);

test("a cut-off shows on every page until the right code ends it, whatever becomes of the service", async (t) => {
  const { service, window } = await start(t);
  const banner = "This computer is cut off from the network by Acme.";
  const hasDialog = () => window.run(() => !!document.querySelector("[role=dialog]"));
  service.cutOff();
  await until("the banner shows", async () => (await window.text()).includes(banner));
  await window.shows("call or message Ravi");
  await window.click("//button[.='Close']");
  for (const page of ["Scan", "Firewall", "Settings"]) {
    await window.click(`//a[.='${page}']`);
    await window.shows(banner);
  }
  service.trouble = "away";
  await wait(11_000); // two more questions
  assert.ok((await window.text()).includes(banner));
  assert.equal(await hasDialog(), false, "the details open by themselves only once");
  service.trouble = undefined;

  await window.click("//button[.='Details']");
  await type(window, "aaaa-aaaa-aaaa");
  await window.click("//button[.='Give the network back']");
  await window.shows("That code is not right.");
  await type(window, "b3zn 6yhf 2glc");
  await window.click("//button[.='Give the network back']");
  await until("the banner is gone", async () => !(await window.text()).includes(banner));
  assert.equal(await hasDialog(), false);
});

test("the details of a cut-off open above a question, and the keyboard closes both", async (t) => {
  const { service, window, openPage } = await start(t);
  const focused = () => window.run(() => document.activeElement.textContent);
  const ESCAPE = "\uE00C";
  await openPage("web-protection");
  await window.click("//main//button[.='Allow this site']");
  await until("the safe answer has the focus", async () => (await focused()) === "Cancel");
  service.cutOff();
  await window.shows("call or message Ravi");
  await window.press(ESCAPE);
  await until("the question has the focus again", async () => (await focused()) === "Cancel");
  await window.press(ESCAPE);
  const hasDialog = () => window.run(() => !!document.querySelector(".dialog"));
  await until("no dialog is open", async () => !(await hasDialog()));

  await window.click("//button[.='Details']");
  await type(window, "aaaa-aaaa-aaaa");
  await window.click("//button[.='Give the network back']"); // it rests while it works
  await window.shows("That code is not right.");
  await window.press(ESCAPE);
  await until("the details are closed", async () => !(await hasDialog()));
});

test("web protection is switched, allows a site, and tells the cloud service of a safe one", async (t) => {
  const { service, cloud, window, openPage } = await start(t);
  await openPage("web-protection");
  await window.shows("Off. Switch it on");
  await window.click("//input[@aria-label='Web Protection']");
  await window.shows("On. This computer asks Quelvane");
  assert.equal(service.webProtection.mode, "on");

  await window.click("//button[.='Not a scam? Tell us']");
  await window.shows("Sign in to Quelvane, then tell us again.");
  const { email, password } = cloud.accounts[0];
  await window.call("api_login", { email, password });
  await window.click("//button[.='Not a scam? Tell us']");
  await window.shows("Thank you. We will look at it.");
  const [report] = cloud.askedFor("/api/v1/desktop/web-protection/reports");
  assert.deepEqual(report.body, { domain: "acmebank-kyc.example.org", verdict: "safe" });

  await window.click("//main//button[.='Allow this site']");
  await window.shows("Allow acmebank-kyc.example.org?");
  await window.click("//*[@role='alertdialog']//button[.='Allow this site']");
  await window.shows("These open whatever Web Protection thinks of them.");
  assert.deepEqual(service.webProtection.allowed_here, ["acmebank-kyc.example.org"]);
  await window.click("//button[.='Stop allowing it']");
  await until("it is allowed no longer", () => service.webProtection.allowed_here.length === 0);
});
