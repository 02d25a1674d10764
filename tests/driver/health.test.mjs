// How the computer's parts are, from whoever may look.
import assert from "node:assert/strict";
import test from "node:test";
import { ProtectionService } from "../protection_service/service.mjs";
import { Driver, privateHome } from "./driver.mjs";

test("the service's look at the computer is told as this person may see it, and without it we look ourselves", async (t) => {
  const home = privateHome(t);
  const service = await ProtectionService.start();
  t.after(() => service.close());
  const driver = await Driver.start(home, service.environment);

  // The stand-in knows no such request.
  const { ok: own } = await driver.call("get_device_health", { fresh: false });
  assert.equal(own.network.summary, "Not checked on this system yet");

  const asked = [];
  const camera = { name: "Front", state: "working", status: "ok", note: "" };
  service.answer("device_health", (request) => {
    asked.push(request);
    return {
      data: {
        ...own,
        network: { ...own.network, bluetooth: { name: "Bluetooth", state: "on" } },
        camera: { ...own.camera, listed: true, cameras: [camera], access_allowed: true, apps_allowed: false },
      },
    };
  });
  const { ok: told } = await driver.call("get_device_health", { fresh: true });
  assert.deepEqual(asked, [{ op: "device_health", fresh: true }]);
  assert.equal(told.camera.summary, "Windows reports Front working");
  assert.ok(!("apps_allowed" in told.camera));
  assert.ok(!("bluetooth" in told.network));

  service.trouble = "away";
  const { ok: again } = await driver.call("get_device_health", { fresh: false });
  assert.deepEqual(again, own, "the check of before is still good");
  const { ok: connected } = await driver.call("get_connected_devices");
  assert.deepEqual([connected.arrivals, connected.watching], [[], false]);
  assert.equal(typeof connected.now.usb_drives.usb_guard, "boolean");
});
