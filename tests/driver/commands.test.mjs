import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { build } from "./driver.mjs";

test("the core knows every command that pages call", () => {
  const features = join(import.meta.dirname, "../../web/src/core/features");
  const called = readdirSync(features).flatMap((file) =>
    [...readFileSync(join(features, file), "utf8").matchAll(/^ {2}(\w+)\(/gm)].map(([, name]) => name),
  );
  const known = execFileSync(join(build, "bin/quelvane-driver"), ["--commands"], { encoding: "utf8" }).trim().split("\n");
  assert.ok(called.length > 100);
  assert.deepEqual(called.filter((name) => !known.includes(name)), []);
});
