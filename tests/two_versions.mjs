// Makes two versions of the program that know a key of their own, and signs the newer one as its maker would.
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "./driver/driver.mjs";

const folder = join(build, "two-versions");
export const older = { version: "0.4.16", program: join(folder, "quelvane-older") };
export const newer = { version: "0.4.17", program: join(folder, "quelvane-newer") };

const publicKey = join(folder, "public");
const secretKey = join(folder, "secret");

export function makeTwoVersions() {
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  execFileSync("minisign", ["-G", "-W", "-p", publicKey, "-s", secretKey]);
  const key = readFileSync(publicKey).toString("base64");
  for (const [name, { version }] of Object.entries({ older, newer })) {
    const lines = [`#define QUELVANE_VERSION "${version}"`, `#define QUELVANE_UPDATE_PUBLIC_KEY "${key}"`];
    writeFileSync(join(folder, `${name}.cpp`), [...lines, '#include "base/version.cpp"', ""].join("\n"));
  }
  execFileSync("cmake", ["--build", build, "--target", "quelvane-older", "quelvane-newer"], { stdio: "inherit" });
  for (const { program } of [older, newer]) copyFileSync(join(build, "bin", program.split("/").pop()), program);
}

/** The signature of a program file, as the feed hands it out. */
export function sign(program, version) {
  const signature = `${program}.minisig`;
  const comment = `Quelvane ${version}`;
  execFileSync("minisign", ["-S", "-s", secretKey, "-m", program, "-x", signature, "-t", comment]);
  return readFileSync(signature).toString("base64");
}
