import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Makes a script the home's browser: it goes where it is sent, and nobody sees it. */
export function installBrowser(home) {
  const applications = join(home, ".local/share/applications");
  mkdirSync(applications, { recursive: true });
  const script = join(home, "browser.mjs");
  writeFileSync(script, "await (await fetch(process.argv[2])).text();");
  writeFileSync(
    join(applications, "browser.desktop"),
    `[Desktop Entry]\nType=Application\nName=Browser\nExec=${process.execPath} ${script} %u\n`,
  );
  writeFileSync(join(applications, "mimeapps.list"), "[Default Applications]\nx-scheme-handler/http=browser.desktop\n");
}
