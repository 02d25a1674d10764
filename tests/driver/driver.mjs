// Runs quelvane-driver in a home of its own and talks to it.
import assert from "node:assert/strict";
import { spawn, spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";

export const build = resolve(fileURLToPath(new URL("../../build", import.meta.url)), process.env.PRESET ?? "dev");

/** Programs that have not ended, each with its `home` and a way to `end()` it. */
export const programs = new Set();

/** Runs by hand may be meant to last. */
const longestMinutes = ["LONG", "ROUNDS", "SECONDS"].some((name) => name in process.env) ? 24 * 60 : 10;

/** A new home folder, below the build folder unless a test needs it elsewhere. When the test ends, so do the programs in
 * it, and it is deleted. A test that waits in vain fails after some minutes. */
export function privateHome(test, parent = join(build, "test-folders")) {
  mkdirSync(parent, { recursive: true });
  const home = mkdtempSync(join(parent, "home-"));
  const itsPrograms = () => [...programs].filter((program) => program.home === home);
  const limit = setTimeout(() => {
    for (const { pid } of itsPrograms()) if (pid) process.kill(pid, "SIGKILL"); // it may wait for their end
    throw new Error(`it still waited after ${longestMinutes} minutes`);
  }, longestMinutes * 60_000);
  test.after(async () => {
    await Promise.all(itsPrograms().map((program) => program.end()));
    clearTimeout(limit);
    // What a program started may write a little longer.
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  });
  return home;
}

export function dataFolder(home) {
  return join(home, ".local/share/quelvane.desktop");
}

/** A scan in a test must not find, and quarantine, the files of whoever runs it. */
export const apart = fileURLToPath(new URL("../../tools/apart-from-the-system", import.meta.url));

function whyNotAsAnotherAccount() {
  if (process.getuid() !== 0) return "needs root";
  const nobody = { uid: 65534, gid: 65534 };
  const { status } = spawnSync("test", ["-x", join(build, "bin/quelvane-driver")], nobody);
  return status !== 0 && "other accounts can't enter this checkout";
}

/** For a test's options: only root can be two accounts, and the other one has to reach the program. */
export const needsRoot = { skip: whyNotAsAnotherAccount() };

/** No session bus, and so no keychain, and no proxy: a test never reaches those of whoever runs it. */
const noSession = { DBUS_SESSION_BUS_ADDRESS: "disabled:", GIO_USE_PROXY_RESOLVER: "dummy" };

export class Driver {
  #process;
  #nextId = 1;
  #waiting = [];
  /** Every line it wrote, oldest first. */
  lines = [];
  /** Resolves once it has ended, with its exit code or the signal that killed it. */
  ended;

  /** `more` environment may lead to a PrivateKeyring and to a CloudService. The shell carries out `before` among the
   * mounts that the program sees alone, which are those that `mounts` makes. */
  constructor(home, more = {}, before = ":", mounts = apart) {
    this.home = home;
    programs.add(this);
    const { XDG_DATA_HOME, XDG_STATE_HOME, XDG_CONFIG_HOME, ...environment } = process.env;
    const env = { ...environment, HOME: home, ...noSession, ...more };
    const command = ["bash", "-ec", `${before}; exec "$0"`, join(build, "bin/quelvane-driver")];
    this.#process = spawn(mounts, command, { env, stdio: ["pipe", "pipe", "inherit"] });
    this.ended = new Promise((resolve) => this.#process.on("close", (code, signal) => resolve(signal ?? code)));
    this.ended.then(() => programs.delete(this));
    createInterface({ input: this.#process.stdout }).on("line", (text) => {
      const line = JSON.parse(text);
      this.lines.push(line);
      this.#waiting = this.#waiting.filter(({ matches, resolve }) => !matches(line) || resolve(line));
    });
  }

  /** One that has started. */
  static async start(...how) {
    const driver = new Driver(...how);
    assert.deepEqual(await driver.started(), { ready: true });
    return driver;
  }

  get pid() {
    return this.#process.pid;
  }

  /** The first line, written already or still to come, that matches. */
  line(matches) {
    const found = this.lines.find(matches);
    return found ? Promise.resolve(found) : new Promise((resolve) => this.#waiting.push({ matches, resolve }));
  }

  send(line) {
    this.#process.stdin.write(JSON.stringify(line) + "\n");
  }

  /** The whole answer: {id, ok} or {id, error}. */
  call(command, args = {}) {
    const id = this.#nextId++;
    this.send({ id, command, args });
    return this.line((line) => line.id === id);
  }

  /** What a command answers that must succeed. */
  async result(command, args) {
    const { ok, error } = await this.call(command, args);
    assert.equal(error, undefined, command);
    return ok;
  }

  /** What it says once it has started, or could not. Fails when it ends without a word. */
  started() {
    const ended = this.ended.then((how) => assert.fail(`the program ended before it had started: ${how}`));
    return Promise.race([this.line((line) => "ready" in line || "failed" in line), ended]);
  }

  /** As `kill -9` does it. */
  async kill() {
    process.kill(this.pid, "SIGKILL");
    await this.ended;
  }

  /** Ends the input, after some last words, and gives the exit code, or the signal that killed it. */
  end(lastWords) {
    this.#process.stdin.end(lastWords);
    return this.ended;
  }
}
