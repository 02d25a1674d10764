// For tests of what a folder that answers no more costs.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { privateHome } from "./driver.mjs";

/** A home with a folder for which a program answers, until that moment; null where no such mounts are possible. `silent`
 * resolves when it has come. */
export async function homeWithHangingFolder(t, place, moment, ...kind) {
  let mount, folder;
  // First of all, as nobody can remove a home that holds it.
  t.after(() => {
    mount.kill("SIGKILL");
    spawnSync("umount", ["--lazy", folder]);
  });
  const home = privateHome(t);
  folder = join(home, place);
  mkdirSync(folder, { recursive: true });
  mkdirSync(join(home, "Desktop")); // watched from the start
  mount = spawn("python3", [fileURLToPath(new URL("hanging_folder.py", import.meta.url)), folder, moment, ...kind]);
  const ended = once(mount, "exit").then(() => false);
  if (!(await Promise.race([once(mount.stdout, "data"), ended]))) return null;
  return { home, folder, silent: once(mount.stdout, "data"), answerAgain: () => mount.stdin.write("\n") };
}
