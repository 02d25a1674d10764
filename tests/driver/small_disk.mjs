// A disk of its own for a test, in a file, which fills up and gets room again. Only root can have one.
import { execFileSync, spawnSync } from "node:child_process";
import {
  appendFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, statSync, statfsSync, truncateSync, writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { build } from "./driver.mjs";

const megabyte = 1024 * 1024;
/** XFS takes none below 300 MB. Most of it is taken from the start, so that the rest fills up quickly. */
const size = 400 * megabyte;
const usualRoom = 80 * megabyte;

const kinds = {
  ext4: ["mkfs.ext4", "-qF", "-m0"],
  "ext4-1k": ["mkfs.ext4", "-qF", "-m0", "-b1024"],
  btrfs: ["mkfs.btrfs", "-qM"],
  xfs: ["mkfs.xfs", "-q"],
};

const hasLoops = process.getuid() === 0 && spawnSync("losetup", ["--find"]).status === 0;
/** For a test's options. */
export const needsDisk = { skip: !hasLoops && "needs root and loop devices" };

/** Carries out `write`; false when the disk has no room for it. */
export function fits(write) {
  try {
    write();
    return true;
  } catch (error) {
    if (error.code !== "ENOSPC") throw error;
    return false;
  }
}

export class SmallDisk {
  constructor(kind) {
    const folders = join(build, "test-folders");
    mkdirSync(folders, { recursive: true });
    this.place = mkdtempSync(join(folders, "disk-"));
    this.folder = join(this.place, "mounted");
    this.filler = join(this.folder, "filler");
    const image = join(this.place, "image");
    mkdirSync(this.folder);
    writeFileSync(image, "");
    truncateSync(image, size);
    const [make, ...how] = kinds[kind];
    execFileSync(make, [...how, image]);
    execFileSync("mount", ["-o", "loop", image, this.folder]);
    const { bavail, bsize } = statfsSync(this.folder);
    execFileSync("fallocate", ["-l", String(bavail * bsize - usualRoom), join(this.folder, "always there")]);
  }

  /** Up to the last byte, but for those that are to be left. */
  fill(left = 0) {
    for (let piece = 4 * megabyte; piece >= 1024; ) {
      if (!fits(() => appendFileSync(this.filler, Buffer.alloc(piece, 1)))) piece /= 4;
    }
    // Not every kind can take a piece of a file away when it is full.
    if (existsSync(this.filler)) fits(() => truncateSync(this.filler, Math.max(0, statSync(this.filler).size - left)));
  }

  makeRoom() {
    rmSync(this.filler, { force: true });
  }

  /** Once no program uses it any more. */
  giveBack() {
    execFileSync("umount", [this.folder]);
    rmSync(this.place, { recursive: true });
  }
}
