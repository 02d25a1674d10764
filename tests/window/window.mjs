// Opens the real program in a home of its own and drives its page through WebDriver.
import { spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createServer } from "node:net";
import { build, programs } from "../driver/driver.mjs";
import { until } from "../until.mjs";

export const program = join(build, "bin/quelvane");

const ELEMENT = "element-6066-11e4-a52e-4f735466cecf";

async function freePort() {
  const server = createServer().listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  const { port } = server.address();
  await new Promise((resolve) => server.close(resolve));
  return port;
}

/** The environment of a program that has `home` to itself. */
export function environmentOf(home) {
  const { XDG_DATA_HOME, XDG_STATE_HOME, XDG_CONFIG_HOME, ...environment } = process.env;
  return { ...environment, HOME: home };
}

export { until };

/** Makes a script the home's browser: it goes where it is sent, and nobody sees it. */
export function installBrowser(home) {
  const applications = join(home, ".local/share/applications");
  mkdirSync(applications, { recursive: true });
  const script = join(home, "browser.mjs");
  writeFileSync(script, "await (await fetch(process.argv[2])).text();");
  writeFileSync(
    join(applications, "browser.desktop"),
    `[Desktop Entry]\nType=Application\nName=Browser\nExec=${process.execPath} ${script} %u\n`,
  );
  writeFileSync(
    join(applications, "mimeapps.list"),
    "[Default Applications]\nx-scheme-handler/http=browser.desktop\n",
  );
}

export class Window {
  home;
  #driver;
  #server;
  #session;
  /** The program's number. */
  #pid;

  /** Starts the program, with `more` in its environment; it ends with the test at the latest. `binary` may be another. */
  static async open(test, home, more = {}, binary = program) {
    const window = new Window();
    window.home = home;
    programs.add(window);
    test.after(() => window.end());
    const env = { ...environmentOf(home), ...more };
    for (let triesLeft = 2; ; --triesLeft) {
      await until("WebDriver answers", () => window.#startDriver(env));
      if (await window.#startProgram(binary, triesLeft)) return window;
    }
  }

  /** False when somebody else took the port meanwhile. */
  async #startDriver(env) {
    const port = await freePort();
    const driver = spawn("WebKitWebDriver", [`--port=${port}`], { env, stdio: "ignore" });
    this.#driver = driver;
    this.#server = `http://127.0.0.1:${port}/session`;
    const hasEnded = () => driver.exitCode !== null;
    const answers = async () => (await fetch(`http://127.0.0.1:${port}/status`)).ok;
    await until("WebDriver answers", () => hasEnded() || answers());
    return !hasEnded();
  }

  /** WebDriver picks a port for the program. False when somebody else took it before the program did: it would wait for
   * ever then. */
  async #startProgram(binary, triesLeft) {
    const capabilities = { alwaysMatch: { "webkitgtk:browserOptions": { binary, args: [] } } };
    const started = () => readFileSync(`/proc/${this.#driver.pid}/task/${this.#driver.pid}/children`, "utf8").trim();
    try {
      const { sessionId } = await this.#ask("POST", "", { capabilities }, AbortSignal.timeout(60_000));
      this.#session = sessionId;
      this.#pid = started();
      return true;
    } catch (error) {
      if (started()) process.kill(Number(started()), "SIGKILL");
      this.#driver.kill();
      if (error.name !== "TimeoutError" || triesLeft === 0) throw error;
      return false;
    }
  }

  async #ask(method, path, body, signal) {
    const response = await fetch(this.#server + path, { method, body: body && JSON.stringify(body), signal });
    const { value } = await response.json();
    if (value?.error) throw new Error(`${value.error}: ${value.message}`);
    return value;
  }

  /** Runs a function in the page; it may wait. */
  async run(body, ...args) {
    const script = `const done = arguments[arguments.length - 1];
      Promise.resolve((${body})(...arguments)).then((value) => done({ value }), (error) => done({ error: String(error) }));`;
    const { value, error } = await this.#ask("POST", `/${this.#session}/execute/async`, { script, args });
    if (error) throw new Error(error);
    return value;
  }

  /** Calls a command of the core as the page would. */
  call(command, args = {}) {
    return this.run((command, args) => window.core.invoke(command, args), command, args);
  }

  text() {
    return this.run(() => document.body.innerText);
  }

  path() {
    return this.run(() => location.pathname);
  }

  /** Waits for the text to be on the page. */
  shows(text) {
    return until(`the page shows "${text}"`, async () => (await this.text()).includes(text));
  }

  /** Until then it takes every click. */
  splashIsGone() {
    return until("the splash is gone", () => this.run(() => !document.getElementById("splash")));
  }

  /**
   * Clicks, as a person would, the first element that the XPath finds, once it shows. While a page still loads, its parts
   * move: a click that went past the element, or that it did not take yet, is made again.
   */
  async click(xpath) {
    await until(`${xpath} was clicked`, async () => {
      const element = await this.#ask("POST", `/${this.#session}/element`, { using: "xpath", value: xpath });
      await this.run((element) => {
        element.scrollIntoView({ block: "nearest" }); // the web view's driver leaves out what is only just out of sight
        window.isClicked = false;
        element.addEventListener("click", () => (window.isClicked = true), { capture: true, once: true });
      }, element);
      await this.#ask("POST", `/${this.#session}/element/${element[ELEMENT]}/click`, {});
      return this.run(() => window.isClicked).catch(() => this.#programHasEnded()); // a click may do that
    });
  }

  /** For when a question failed: the first one after the program's end doesn't say that it has ended, the next one does. */
  #programHasEnded() {
    return this.run(() => false).catch(({ message }) => message.startsWith("invalid session id"));
  }

  /** Presses keys one after the other; several in a list are held together. "\uE004" is Tab, as WebDriver names them. */
  async press(...keys) {
    const press = (held) => [
      ...held.map((value) => ({ type: "keyDown", value })),
      ...held.toReversed().map((value) => ({ type: "keyUp", value })),
    ];
    const actions = keys.flatMap((key) => press([key].flat()));
    await this.#ask("POST", `/${this.#session}/actions`, { actions: [{ type: "key", id: "keyboard", actions }] });
  }

  /** Types into the field behind a label, once it shows. */
  async type(label, text) {
    const field = `//input[@id=//label[normalize-space()='${label}']/@for]`;
    await this.click(field);
    const element = await this.#ask("POST", `/${this.#session}/element`, { using: "xpath", value: field });
    await this.#ask("POST", `/${this.#session}/element/${element[ELEMENT]}/value`, { text });
  }

  /** Ends the program and its WebDriver. */
  async end() {
    await this.close();
    this.#driver?.kill();
    programs.delete(this);
  }

  /** Ends the program. WebDriver answers before it is gone; until then its tray icon and its home are still in use. */
  async close() {
    if (!this.#session) return;
    const isThere = () => existsSync(`/proc/${this.#pid}`);
    // WebDriver itself is gone when the test has ended its session bus; the program lives on.
    await this.#ask("DELETE", `/${this.#session}`).catch(() => isThere() && process.kill(Number(this.#pid)));
    this.#session = undefined;
    await until("the program has ended", () => !isThere());
  }
}
