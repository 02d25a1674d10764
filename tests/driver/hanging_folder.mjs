// For tests of what a folder that answers no more costs.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { privateHome } from "./driver.mjs";

/** A home with a folder for which a program answers, until that moment; null where no such mounts are possible. `silent`
 * resolves when it has come. What is mounted anew has the same files as at first, and always answers. */
export async function homeWithHangingFolder(t, place, moment, ...kind) {
  let mount, folder;
  const unmount = () => {
    mount.kill("SIGKILL");
    spawnSync("umount", ["--lazy", folder]);
  };
  t.after(unmount); // first of all, as nobody can remove a home that holds it
  const home = privateHome(t);
  folder = join(home, place);
  mkdirSync(folder, { recursive: true });
  mkdirSync(join(home, "Desktop")); // watched from the start
  const mountUntil = (moment) => {
    mount = spawn("python3", [fileURLToPath(new URL("hanging_folder.py", import.meta.url)), folder, moment, ...kind]);
    return Promise.race([once(mount.stdout, "data"), once(mount, "exit").then(() => false)]);
  };
  if (!(await mountUntil(moment))) return null;
  const silent = once(mount.stdout, "data");
  return {
    home,
    folder,
    silent,
    answerAgain: () => mount.stdin.write("\n"),
    breakOff: () => mount.kill("SIGKILL"),
    unmount,
    mountAnew: () => mountUntil("never"),
  };
}
