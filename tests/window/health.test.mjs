// The page that explains why a website warns, and its keyboard test, without a mouse.
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { fileURLToPath } from "node:url";
import { CloudService } from "../cloud/service.mjs";
import { Maker } from "../driver/certificates.mjs";
import { privateHome } from "../driver/driver.mjs";
import { Network, testInPrivateNetwork } from "../driver/privateNetwork.mjs";
import { Window, environmentOf, program, until } from "./window.mjs";

const [TAB, ENTER, ESCAPE, SHIFT, CONTROL, NUMPAD_5] = ["\uE004", "\uE007", "\uE00C", "\uE008", "\uE009", "\uE01F"];
const desktop = fileURLToPath(new URL("../../tools/with-desktop", import.meta.url));
const site = "www.shop.example";
const address = "203.0.113.10";

const scene = () =>
  test("by keyboard alone", async (t) => {
    const home = privateHome(t);
    const network = await Network.start();
    const cloud = await CloudService.start();
    t.after(() => {
      cloud.close();
      network.close();
    });
    const maker = new Maker(home, "Example Trust");
    const trusted = join(home, "trusted.pem");
    writeFileSync(trusted, maker.certificate);
    const { sha256, until: end, ...ended } = maker.make({ names: [site], until: -2 });
    network.names = { [site]: address };
    await network.website(address, ended);
    const certificate = { sha256, until: end, issuer: "Example Trust", problem: "ended" };
    cloud.websites = { [site]: { state: "seen", addresses: [address], certificate } };

    const window = await Window.open(t, home, { ...cloud.environment, SSL_CERT_FILE: trusted, SSL_CERT_DIR: "/none" });
    await window.shows("Dashboard");
    spawnSync(program, ["quelvane.desktop:open/health"], { env: environmentOf(home), timeout: 120_000 });
    await window.shows("Does a website show a warning?");
    const focused = () => window.run(() => document.activeElement.ariaLabel ?? document.activeElement.textContent);
    const goTo = (name, ...step) =>
      until(`"${name}" has the focus`, async () => {
        if ((await focused()) === name) return true;
        await window.press(step);
      });

    await goTo("The website's address", TAB);
    await window.press(...site, ENTER);
    await window.shows(`${site}'s certificate has ended`);
    await goTo("Copy this result", TAB);
    await window.press(ENTER);
    await window.shows("Copied");
    await goTo("The website's address", SHIFT, TAB);
    await window.press([CONTROL, "a"], [CONTROL, "v"]);
    const pasted = () => window.run(() => document.activeElement.value);
    await until("the result is pasted", async () => (await pasted()).startsWith(`Website check by Quelvane: ${site}`));

    await goTo("Test the keyboard", TAB);
    await window.press(ENTER);
    await window.shows("0 of 83 keys shown registered.");
    await window.press("a", " ", [CONTROL, "2"]);
    await window.shows("4 of 83 keys shown registered.");
    await window.press(NUMPAD_5);
    await window.shows("5 of 100 keys shown registered.");
    await window.press(ESCAPE, "a", ESCAPE);
    await window.shows("6 of 100 keys shown registered.");
    await window.press(ESCAPE);
    await until("the test is closed", async () => (await focused()) === "Test the keyboard");
    assert.equal(await window.path(), "/health");
  });

testInPrivateNetwork("Device Health", import.meta.url, scene, [desktop]);
