import { readFileSync, readdirSync } from "node:fs";
import { expect, test } from "vitest";

test("each animation has a name of its own, as the last one of a name holds everywhere", () => {
  const styles = readdirSync("src/styles").map((name) => readFileSync(`src/styles/${name}`, "utf8"));
  const names = styles.flatMap((css) => [...css.matchAll(/@keyframes (\S+)/g)].map(([, name]) => name));
  expect(names).toContain("appear");
  expect(names).toEqual([...new Set(names)]);
});
