// For tests of what a folder that answers no more costs.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { privateHome } from "./driver.mjs";

/** A home with a folder for which a program answers, until that moment; null where no such mounts are possible. `silent`
 * resolves when it has come. What is mounted anew has the same files as at first, and always answers, as does another
 * folder. */
export async function homeWithHangingFolder(t, place, moment, ...kind) {
  const mounts = new Map();
  const unmount = () => {
    for (const [folder, program] of mounts) {
      program.kill("SIGKILL");
      spawnSync("umount", ["--lazy", folder]);
    }
  };
  t.after(unmount); // first of all, as nobody can remove a home that holds it
  const home = privateHome(t);
  const folder = join(home, place);
  mkdirSync(join(home, "Desktop")); // watched from the start
  const mountUntil = (moment, folder, ...kind) => {
    mkdirSync(folder, { recursive: true });
    const script = fileURLToPath(new URL("hanging_folder.py", import.meta.url));
    const program = spawn("python3", [script, folder, moment, ...kind]);
    mounts.set(folder, program);
    return Promise.race([once(program.stdout, "data"), once(program, "exit").then(() => false)]);
  };
  if (!(await mountUntil(moment, folder, ...kind))) return null;
  const program = mounts.get(folder);
  return {
    home,
    folder,
    silent: once(program.stdout, "data"),
    answerAgain: () => program.stdin.write("\n"),
    breakOff: () => program.kill("SIGKILL"),
    unmount,
    mountAnew: () => mountUntil("never", folder, ...kind),
    mountAnother: (place) => mountUntil("never", join(home, place)),
  };
}
