// A session bus with a keyring of its own, for tests that seal and open. It needs no display.
import { execFile, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { promisify } from "node:util";
import { until } from "../until.mjs";
import { privateHome } from "./driver.mjs";

const run = promisify(execFile);
const service = ["--session", "--dest", "org.freedesktop.secrets", "--object-path", "/org/freedesktop/secrets"];

export class PrivateKeyring {
  /** What a process needs in its environment to find this keyring. */
  session = { DBUS_SESSION_BUS_ADDRESS: `unix:abstract=quelvane-test-${randomUUID()}` };
  #home;
  #bus;
  #daemon;

  /** As on a fresh account: there is no keyring before it is unlocked for the first time. */
  static async start(test) {
    const keyring = new PrivateKeyring();
    test.after(() => keyring.#end());
    keyring.#home = privateHome(test);
    keyring.session.XDG_RUNTIME_DIR = keyring.#home;
    const address = `--address=${keyring.session.DBUS_SESSION_BUS_ADDRESS}`;
    const stdio = ["ignore", "pipe", "ignore"];
    keyring.#bus = spawn("dbus-daemon", ["--session", "--nofork", "--print-address", address], { stdio });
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

  async #startDaemon(options) {
    const env = { ...process.env, ...this.session, HOME: this.#home, XDG_DATA_HOME: this.#home };
    const stdio = ["pipe", "ignore", "ignore"];
    this.#daemon = spawn("gnome-keyring-daemon", ["--foreground", "--components=secrets", ...options], { env, stdio });
    this.#daemon.stdin.end("the keyring's password");
    // The bus may still name the daemon before this one, which has just ended.
    const bus = ["--session", "--dest", "org.freedesktop.DBus", "--object-path", "/org/freedesktop/DBus"];
    const whose = ["--method", "org.freedesktop.DBus.GetConnectionUnixProcessID", "org.freedesktop.secrets"];
    await until("the keyring is there", async () => {
      const { stdout } = await run("gdbus", ["call", ...bus, ...whose], { env });
      return stdout.includes(` ${this.#daemon.pid},`);
    });
  }

  async #end() {
    await kill(this.#daemon);
    await kill(this.#bus);
  }
}

async function kill(child) {
  if (!child || child.exitCode !== null || child.signalCode !== null) return;
  child.kill("SIGKILL");
  await once(child, "exit");
}
