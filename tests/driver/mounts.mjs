// What the tests have to know of where they run.
import { readFileSync } from "node:fs";

const points = readFileSync("/proc/self/mountinfo", "utf8")
  .split("\n")
  .map((line) => line.split(" ")[4]);

/** For tests that look at the drive "/": in a chroot there is none. */
export const onDrive = { skip: !points.includes("/") && "the root is no drive here" };
