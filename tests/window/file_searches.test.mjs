import { existsSync, mkdirSync, readFileSync, readdirSync, readlinkSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import test from "node:test";
import { privateHome } from "../driver/driver.mjs";
import { Window, program, until } from "./window.mjs";

const inFrame = (page) => `//nav//a[contains(., '${page}')]`;
const button = (label) => `//button[.='${label}']`;
const within = (id, xpath) => `//section[@id='${id}']${xpath}`;

/** The number of the program that has this home. */
function processIn(home) {
  const isIt = (pid) => {
    try {
      return (
        readlinkSync(`/proc/${pid}/exe`) === program &&
        readFileSync(`/proc/${pid}/environ`, "utf8").includes(`HOME=${home}\0`)
      );
    } catch {
      return false; // it ended, or is somebody else's
    }
  };
  return Number(readdirSync("/proc").find(isIt));
}

test("a search outlives its page, its files are for others to move, and the program does not wait for it", async (t) => {
  // Not below the project: in a folder of our name no search looks at anything.
  const home = privateHome(t, join(homedir(), ".cache"));
  const files = ["Documents/film", "Movies/film"].map((path) => join(home, path));
  for (const file of files) {
    mkdirSync(join(file, ".."));
    writeFileSync(file, "f".repeat(200_000));
  }
  const window = await Window.open(t, home);
  await window.splashIsGone();
  const goToPage = () =>
    window.run(() =>
      document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "7", ctrlKey: true, bubbles: true })),
    );

  await goToPage();
  await window.click(within("duplicates", button("Find duplicates in your folders")));
  await window.shows("1 file has copies: removing every copy but one frees 195.3 KB.");
  await window.shows("Quelvane can't move files here.");
  for (const file of files) await window.click(`//button[@aria-label='Copy the location ${file}']`);
  await window.shows("Copied");

  await window.click(within("large", button("Find on /")));
  await window.shows("Looked at");
  await window.click(inFrame("Scan"));
  await until("another page is there", async () => !(await window.text()).includes("Large files"));
  await goToPage();
  await window.click(within("large", button("Stop")));
  await window.shows("Stopped: this is what was found before it stopped.");

  await window.click(within("large", button("Find on /")));
  await window.shows("Looked at");
  const pid = processIn(home);
  process.kill(pid, "SIGTERM");
  await until("the program is gone", () => !existsSync(`/proc/${pid}`), 3);
});
