import { readFileSync } from "node:fs";
import { render } from "@testing-library/react";
import { expect, test } from "vitest";
import type { Detection } from "../src/core/features/findings";
import { readTime, showAge, showDate, showDateAndTime, showTime } from "../src/formats/dates";
import { tellDetections } from "../src/formats/detections";
import { showDuration } from "../src/formats/duration";
import { showSize } from "../src/formats/numbers";
import { folderOf, partsOf, showName } from "../src/formats/paths";
import { tellSeen } from "../src/formats/threats";
import { isNewer } from "../src/formats/version";
import { ReleaseNotes } from "../src/parts/ReleaseNotes";

process.env.TZ = "America/New_York";

test.each([
  ["2025-03-07 08:02:00", "07-Mar-2025, 8:02 am"],
  ["2025-03-07T00:05", "07-Mar-2025, 12:05 am"],
  ["2025-12-31 12:00", "31-Dec-2025, 12:00 pm"],
  ["2025-03-07", "07-Mar-2025, 12:00 am"],
  ["2025-03-07T17:02:00Z", "07-Mar-2025, 12:02 pm"],
  ["soon", "soon"],
  ["", "Unknown"],
  [null, "Unknown"],
])("the date %j reads %j", (text, shown) => {
  expect(showDateAndTime(text)).toBe(shown);
});

test("a date can be read as UTC, and shown in parts", () => {
  expect(showDateAndTime("2025-03-07 02:30:00", "utc")).toBe("06-Mar-2025, 9:30 pm");
  expect(showDate(new Date(2025, 0, 2))).toBe("02-Jan-2025");
  expect(showTime(new Date(2025, 0, 2, 23, 9))).toBe("11:09 pm");
});

test.each([
  ["8 pm", "20:00"],
  ["8:05PM", "20:05"],
  ["12 a.m.", "00:00"],
  ["12:30 pm", "12:30"],
  [" 2:5 ", "02:05"],
  ["0 am", null],
  ["13 pm", null],
  ["24:00", null],
  ["12:60", null],
  ["8", null],
  ["noon", null],
  ["", null],
])("the time %j is read as %s", (typed, time) => {
  expect(readTime(typed)).toBe(time);
});

test.each([
  [0.4, "under 1s"],
  [9.9, "9s"],
  [134, "2m 14s"],
  [3605, "1h 0m 5s"],
])("%d seconds read %j", (seconds, shown) => {
  expect(showDuration(seconds)).toBe(shown);
});

test.each([
  ["0.4.17", "0.4.16", true],
  ["0.10.0", "0.9.9", true],
  ["0.4.16", "0.4.16", false],
  ["0.4.16-beta", "0.4.16", false],
  ["0.4", "0.4.1", false],
  ["1.x.0", "1.0.0", false],
  ["0.4.17+1", "0.4.16", true],
  ["0.4.16", "0.5.1", false],
])("%s newer than %s: %s", (one, other, newer) => {
  expect(isNewer(one, other)).toBe(newer);
});

test("release notes become headings, lists and paragraphs", () => {
  const text = "## **Scan** now\r\n- Faster **twice**\n\n  * Calmer\nOne line\n#another <b>line</b>\n-no **item";
  const { container } = render(<ReleaseNotes text={text} />);
  expect(container.firstElementChild!.innerHTML).toBe(
    '<h3><strong>Scan</strong> now</h3><ul class="points"><li>Faster <strong>twice</strong></li><li>Calmer</li></ul>' +
      "<p>One line</p><p>#another &lt;b&gt;line&lt;/b&gt;</p><p>-no **item</p>",
  );
});

test.each([
  [20, "just now"],
  [12 * 60, "12 min ago"],
  [59.6 * 60, "1 h ago"],
  [24 * 3600, "yesterday"],
  [9 * 24 * 3600, "9 days ago"],
])("%d seconds ago reads %j", (seconds, shown) => {
  const now = new Date();
  expect(showAge(new Date(now.getTime() - seconds * 1000), now)).toBe(shown);
});

test.each([
  [0, "0 B"],
  [1023, "1023 B"],
  [4_300_000, "4.1 MB"],
  [2 ** 60, "1048576.0 TB"],
])("%d bytes read %j", (bytes, shown) => {
  expect(showSize(bytes)).toBe(shown);
});

test("a path is taken apart at its separators, and nothing of it hides", () => {
  const folders = ["/a.sh", "/tmp/a.sh", "C:\\x\\a.exe", "Camera"].map(folderOf);
  expect(folders).toEqual(["/", "/tmp", "C:\\x", ""]);
  expect(partsOf("/tmp//photo\u202Egpj.exe\n")).toEqual(["/tmp", "//photo‹U+202E›gpj.exe‹U+000A›"]);
  expect(partsOf("/").concat(partsOf("a/"))).toEqual(["/", "a", "/"]);
  expect(showName("/tmp/photo.jpg\u202E")).toBe("/tmp/photo.jpg‹U+202E›");
  expect(showName("صور/تقرير.exe")).toBe("\u2066صور\u2069\u2066/تقرير.exe\u2069");
});

test("only the newest line about a file says how it stands", () => {
  const line = (path: string, action: string, more = {}) => ({ path, action, ...more }) as Detection;
  const told = tellDetections([
    line("/a", "allowed"),
    line("/a", "reported", { still_there: true }),
    line("/b", "alerted", { in_console: true }),
    line("/b", "reported", { still_there: true }),
    line("/c", "reported", { still_there: false }),
    line("/d", "alerted", { reviewed: true }),
    line("/d", "alerted", { review: "alert" }),
  ]);
  expect(told.map(({ outcome, waits }) => (waits ? `${outcome}!` : outcome))).toEqual([
    "Allowed",
    "Reported",
    "Waits in the console",
    "Waits for a decision!",
    "Gone",
    "Reviewed",
    "Alert to review",
  ]);
});

test("each built-in rule says in its own sentence what it saw", () => {
  const source = readFileSync("../src/engine/built_in_rules.cpp", "utf8");
  const rules = [...source.matchAll(/\{"name", "(.+?)"\}/g)].map(([, name]) => tellSeen(`YARA.${name}`));
  expect(rules).toHaveLength(5);
  const others = ["YARA.Other", "AI.Malware.Suspicious", "Malware.Known.Signature", "Cloud.Known.Signature"];
  expect(new Set([...rules, ...others.map(tellSeen)]).size).toBe(9);
  expect(tellSeen("Heuristic.Packed.Suspicious")).toBe(tellSeen("AI.Malware.Suspicious"));
});
