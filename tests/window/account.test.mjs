import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { privateHome } from "../driver/driver.mjs";
import { Window, installBrowser, until } from "./window.mjs";

test("people sign in through their browser and stay signed in until they sign out", async (t) => {
  const cloud = await CloudService.start();
  t.after(() => cloud.close());
  const home = privateHome(t);
  installBrowser(home);

  const showsAnna = async (window) => {
    await window.shows("Anna");
    await until("her picture is there", () =>
      window.run(() => document.querySelector("img.avatar")?.naturalWidth > 0),
    );
  };
  const first = await Window.open(t, home, cloud.environment);
  await first.splashIsGone();
  await first.click("//button[.='Sign In']");
  await showsAnna(first);
  await first.close();

  const second = await Window.open(t, home, cloud.environment);
  await showsAnna(second);
  await second.splashIsGone();
  const [token] = cloud.sessions.keys();
  assert.equal(spawnSync("grep", ["-raF", token, home]).status, 1, "the token is nowhere to be read");
  await second.click("//header//button[.='Anna']");
  await second.shows("anna@example.org");
  await second.click("//button[.='Sign Out']");
  await second.shows("Sign In");
  await until("the service has forgotten the token", () => cloud.sessions.size === 0);
  await second.close();

  const third = await Window.open(t, home, cloud.environment);
  await third.shows("Sign In");
});
