// Installs what people get in a home of its own, starts it, installs over it while it runs, and removes it.
import assert from "node:assert/strict";
import { execFileSync, spawn, spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, readdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import test from "node:test";
import { fileURLToPath } from "node:url";
import { apart, dataFolder, privateHome } from "./driver/driver.mjs";
import { until } from "./until.mjs";

const install = fileURLToPath(new URL("../install", import.meta.url));
const built = fileURLToPath(new URL("../build/release/bin/quelvane", import.meta.url));
const withDesktop = fileURLToPath(new URL("../tools/with-desktop", import.meta.url));

/** What a desktop starts for an entry; it throws where the program is not there. */
function programOf(entry) {
  const script = `import sys; from gi.repository import Gio
print(Gio.DesktopAppInfo.new_from_filename(sys.argv[1]).get_commandline())`;
  return String(execFileSync("/usr/bin/python3", ["-c", script, entry])).trim();
}

test("it is in the menu, is replaced while it runs, and goes without a trace but what it names", async (t) => {
  const home = join(privateHome(t), "Zoë's \"home\" $x;");
  const program = join(home, ".local/lib/quelvane/quelvane");
  const menuEntry = join(home, ".local/share/applications/quelvane.desktop");
  const loginEntry = join(home, ".config/autostart/quelvane.desktop");
  const store = join(dataFolder(home), "quelvane.db");
  const { SUDO_USER, XDG_DATA_HOME, XDG_STATE_HOME, XDG_CONFIG_HOME, ...others } = process.env;
  const env = { ...others, HOME: home };
  const run = (input, ...args) => spawnSync(install, args, { env, input, encoding: "utf8" });
  const defaulted = () => {
    const query = "SELECT count(*) FROM settings WHERE key = 'autostart_defaulted'";
    return String(execFileSync("sqlite3", ["-cmd", ".timeout 5000", store, query], { stdio: "pipe" })).trim();
  };

  mkdirSync(join(home, ".config/autostart"), { recursive: true });
  writeFileSync(loginEntry, '[Desktop Entry]\nType=Application\nExec="/gone/quelvane" --minimized\n');
  // The program's own folder is a link to the person's: theirs must not take the installed files, nor lose any.
  const thesis = join(home, "Documents/new/thesis");
  mkdirSync(dirname(thesis), { recursive: true });
  writeFileSync(thesis, "");
  mkdirSync(join(home, ".local/lib"), { recursive: true });
  symlinkSync("../../Documents", join(home, ".local/lib/quelvane"));
  const first = run("");
  assert.equal(first.status, 0, first.stderr);
  assert.doesNotMatch(first.stdout, /still the one from before/);
  execFileSync("desktop-file-validate", [menuEntry]);
  assert.equal(programOf(loginEntry), `${programOf(menuEntry)} --minimized`, "what starts at login is what was installed");
  assert.deepEqual(readdirSync(join(home, ".local/lib/quelvane")), ["quelvane"]);

  // Whoever opened it with ./run before has it replaced and removed, too.
  for (const opened of [program, built]) {
    const running = spawn(apart, [withDesktop, opened, "--minimized"], { env, stdio: "ignore" });
    t.after(() => running.kill());
    await until("it has started", () => readFileSync(`${store}-wal`, "latin1").includes("autostart_defaulted"));
    const again = run("");
    assert.equal(again.status, 0, again.stderr);
    assert.match(again.stdout, /The one that is running is still the one from before/);
    assert.equal(programOf(loginEntry), `${programOf(menuEntry)} --minimized`);

    assert.match(run("\n", "--remove").stdout, /files in quarantine[^]*Nothing was removed/);
    assert.ok(existsSync(program));
    const removed = run("y\n", "--remove");
    assert.equal(removed.status, 0, removed.stderr);
    await until("it has ended in order", () => running.exitCode === 0);
    assert.equal(defaulted(), "0", "installed again, it starts at login again");
  }
  const named = ["*/quelvane.desktop/*", "*/.cache/*", "*/.npm/*"]; // what it keeps, and what building does
  const left = execFileSync("find", [home, "-type", "f", ...named.flatMap((path) => ["-not", "-path", path])]);
  assert.equal(String(left), `${thesis}\n`);
});
