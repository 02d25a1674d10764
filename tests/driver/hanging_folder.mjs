// For tests of what a folder that answers no more costs.
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { privateHome } from "./driver.mjs";

/** Has a program answer for a folder, through a command that may enter other mounts first. `mounted` resolves once it does,
 * with false where no such mounts are possible, and `silent` once it answers no more. Both may be said at once. */
export function mountHangingFolder(command, folder, moment, ...kind) {
  const script = fileURLToPath(new URL("hanging_folder.py", import.meta.url));
  const program = spawn(command[0], [...command.slice(1), script, folder, moment, ...kind]);
  const lines = createInterface({ input: program.stdout });
  const says = (text) => new Promise((resolve) => lines.on("line", (line) => line === text && resolve(true)));
  const ended = once(program, "exit").then(() => false);
  return { program, mounted: Promise.race([says("mounted"), ended]), silent: says("silent") };
}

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
    const mount = mountHangingFolder(["python3"], folder, moment, ...kind);
    mounts.set(folder, mount.program);
    return mount;
  };
  const { program, mounted, silent } = mountUntil(moment, folder, ...kind);
  if (!(await mounted)) return null;
  return {
    home,
    folder,
    silent,
    answerAgain: () => program.stdin.write("\n"),
    breakOff: () => program.kill("SIGKILL"),
    unmount,
    mountAnew: () => mountUntil("never", folder, ...kind).mounted,
    mountAnother: (place) => mountUntil("never", join(home, place)).mounted,
  };
}
