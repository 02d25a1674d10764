// A session bus with a keyring of its own, for tests that seal and open. It needs no display.
import { execFile, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { until } from "../until.mjs";
import { privateHome } from "./driver.mjs";

const run = promisify(execFile);
const busSettings = fileURLToPath(new URL("../../tools/private-bus.conf", import.meta.url));
const service = ["--session", "--dest", "org.freedesktop.secrets", "--object-path", "/org/freedesktop/secrets"];

export class PrivateKeyring {
  /** What a process needs in its environment to find this keyring. */
  session = { DBUS_SESSION_BUS_ADDRESS: `unix:abstract=quelvane-test-${randomUUID()}` };
  #home;
  #bus;
  #daemon;
  #services = [];

  /** As on a fresh account: there is no keyring before it is unlocked for the first time. */
  static async start(test) {
    const keyring = new PrivateKeyring();
    test.after(() => keyring.#end());
    keyring.#home = privateHome(test);
    keyring.session.XDG_RUNTIME_DIR = keyring.#home;
    const where = ["--print-address", `--address=${keyring.session.DBUS_SESSION_BUS_ADDRESS}`];
    const stdio = ["ignore", "pipe", "ignore"];
    keyring.#bus = spawn("dbus-daemon", [`--config-file=${busSettings}`, "--nofork", ...where], { stdio });
    await once(keyring.#bus.stdout, "data");
    await keyring.#startDaemon([]);
    return keyring;
  }

  /** As logging in does. */
  async unlock() {
    await kill(this.#daemon);
    await this.#startDaemon(["--unlock"]);
  }

  async lock() {
    await this.#call("Lock", "['/org/freedesktop/secrets/aliases/default']");
  }

  /** From now on it takes every question and answers none. */
  fallSilent() {
    this.#daemon.kill("SIGSTOP");
  }

  /** How many keys the program keeps here. */
  async keys() {
    const { stdout } = await this.#call("SearchItems", "{'service': 'quelvane.desktop'}");
    return stdout.match(/collection\/\w+\/\d+/g)?.length ?? 0;
  }

  #call(method, argument) {
    const call = ["call", ...service, "--method", `org.freedesktop.Secret.Service.${method}`, argument];
    return run("gdbus", call, { env: { ...process.env, ...this.session } });
  }

  /** KDE's wallet takes its place: `state` is "open" after login, "refused" to this program, or "closed". */
  async giveWayToWallet(state) {
    await kill(this.#daemon);
    const wallet = fileURLToPath(new URL("kwallet.py", import.meta.url));
    this.#daemon = await this.serve("org.freedesktop.secrets", ["/usr/bin/python3", wallet, state]);
  }

  async #startDaemon(options) {
    const command = ["gnome-keyring-daemon", "--foreground", "--components=secrets", ...options];
    this.#daemon = await this.serve("org.freedesktop.secrets", command, "the keyring's password");
  }

  /** Starts the program behind one of the desktop's services: this bus starts none by itself. */
  async serve(name, [program, ...options], input = "") {
    const env = { ...process.env, ...this.session, HOME: this.#home, XDG_DATA_HOME: this.#home };
    const service = spawn(program, options, { env, stdio: ["pipe", "ignore", "ignore"] });
    this.#services.push(service);
    service.stdin.end(input);
    // The bus may still name the one before, which has just ended.
    const bus = ["--session", "--dest", "org.freedesktop.DBus", "--object-path", "/org/freedesktop/DBus"];
    const whose = ["--method", "org.freedesktop.DBus.GetConnectionUnixProcessID", name];
    await until(`${name} is there`, async () => {
      const { stdout } = await run("gdbus", ["call", ...bus, ...whose], { env });
      return stdout.includes(` ${service.pid},`);
    });
    return service;
  }

  async #end() {
    for (const service of this.#services) await kill(service);
    await kill(this.#bus);
  }
}

async function kill(child) {
  if (!child || child.exitCode !== null || child.signalCode !== null) return;
  child.kill("SIGKILL");
  await once(child, "exit");
}
