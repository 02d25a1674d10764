// What the real window does when people choose larger text for their desktop.
import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { noCloud } from "../cloud/service.mjs";
import { dataFolder, privateHome } from "../driver/driver.mjs";
import { eicar } from "../files.mjs";
import { Window, until } from "./window.mjs";

test("a font twice as large enlarges the pages as much", async (t) => {
  const home = privateHome(t);
  mkdirSync(join(home, ".config/gtk-3.0"), { recursive: true });
  writeFileSync(join(home, ".config/gtk-3.0/settings.ini"), "[Settings]\ngtk-font-name=Sans 22\n");
  const window = await Window.open(t, home, noCloud);
  await until("the page has half the window's width", async () => (await window.run(() => innerWidth)) === 700);
});

test("with text twice as large, a long name keeps its ending, is copied whole, and nothing covers it", async (t) => {
  const home = privateHome(t);
  const folder = join(home, "Downloads");
  mkdirSync(folder);
  mkdirSync(dataFolder(home), { recursive: true });
  writeFileSync(join(dataFolder(home), "quarantine_vault"), "no folder: nothing can be moved into it");
  const window = await Window.open(t, home, { ...noCloud, GDK_DPI_SCALE: "2" });
  await window.shows("Protection is on");
  await window.splashIsGone();

  const name = `${"التقرير النهائي  👩‍👩‍👧‍👦 ".repeat(3)}${"final report ".repeat(5)}invoice.pdf.com`;
  writeFileSync(join(folder, name), eicar);
  await window.shows("1 file waits for your decision");
  const seen = await until("the name is shortened", () =>
    window.run(() => {
      const shown = document.querySelector(".record .name");
      if (!shown.querySelector(".left-out")) return null;
      getSelection().selectAllChildren(shown);
      const ending = document.createRange();
      ending.setStart(shown.lastChild.lastChild, shown.lastChild.lastChild.length - "pdf.com".length);
      ending.setEnd(shown.lastChild.lastChild, shown.lastChild.lastChild.length);
      const { left, top, right, bottom } = ending.getBoundingClientRect();
      const atEnding = [left + 1, right - 1].map((x) => document.elementFromPoint(x, (top + bottom) / 2));
      return {
        copied: String(getSelection()),
        endingInSight: atEnding.every((element) => shown.contains(element)),
        sidebar: document.querySelector(".sidebar").className,
        width: innerWidth,
      };
    }),
  );
  // The window grows with the text as far as the screen allows, which is 1400 wide.
  assert.deepEqual(seen, { copied: name, endingInSight: true, sidebar: "sidebar collapsed", width: 700 });
});
