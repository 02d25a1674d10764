import assert from "node:assert/strict";
import { existsSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import test from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import { CloudService } from "../cloud/service.mjs";
import { eicar, logOf, putFile, suspiciousScript } from "../files.mjs";
import { until } from "../until.mjs";
import { Driver, privateHome } from "./driver.mjs";
import { PrivateKeyring } from "./keyring.mjs";

/** A computer that joined a company, with the company's console. */
class Member {
  /** `before` is done on the computer before it joins. */
  static async join(t, before = () => {}) {
    const member = new Member();
    member.cloud = await CloudService.start();
    t.after(() => member.cloud.close());
    member.keyring = await PrivateKeyring.start(t);
    await member.keyring.unlock();
    member.home = privateHome(t);
    await member.open();
    await before(member);
    const { enrolled, organization } = await member.call("fleet_enroll", { enrollmentKey: "marlow" });
    assert.deepEqual([enrolled, organization], [true, "Marlow & Finch"]);
    member.seen = member.cloud.computers[0];
    return member;
  }

  async open() {
    this.driver = await Driver.start(this.home, { ...this.cloud.environment, ...this.keyring.session });
  }

  /** A command that must succeed. */
  call(command, args) {
    return this.driver.result(command, args);
  }

  async report() {
    const { length } = this.seen.reports;
    await this.call("fleet_report_now");
    await until("there is a report", () => this.seen.reports.length > length);
    return this.seen.reports.at(-1);
  }

  /** What the console hears of an order: [whether it was done, the sentence]. */
  async order(order) {
    const { id } = this.cloud.order(order);
    await this.call("fleet_report_now");
    const result = () => this.seen.results.find((each) => each.id === id);
    const { ok, detail } = await until(`${JSON.stringify(order)} is answered`, result);
    return [ok, detail];
  }

  file(path, content) {
    return putFile(this.home, path, content);
  }

  log() {
    return logOf(this.home);
  }
}

test("a company that is joined later hears of a file that still waits when a scan meets it again", async (t) => {
  const scan = async (member) => {
    await member.call("start_scan", { scanType: "quick" });
    await until("the scan has ended", async () => (await member.call("get_scan_progress")).status === "completed");
  };
  let file;
  const member = await Member.join(t, async (person) => {
    file = person.file("Documents/tool.bat", suspiciousScript);
    await scan(person);
  });
  assert.deepEqual((await member.report()).threats, []);
  await scan(member);
  assert.deepEqual((await member.report()).threats.map(({ path }) => path), [file]);
});

test("each order of the company's console gets its true answer", async (t) => {
  const member = await Member.join(t);
  await until("there is the first report", () => member.seen.reports.length > 0);
  assert.deepEqual(await member.order({ kind: "scan", scan_type: "quick" }), [
    true,
    "Quick Scan started on the laptop.",
  ]);
  assert.deepEqual(await member.order({ kind: "scan", scan_type: "Quick" }), [
    false,
    "Only a Quick Scan or a Full Scan can be asked for.",
  ]);

  // To the console both are one file.
  const one = member.file("Downloads/Tool.bat", suspiciousScript);
  const other = member.file("Downloads/tool.bat", suspiciousScript);
  const theirs = member.file("Downloads/theirs.bat", suspiciousScript);
  const scanned = async () => (await member.call("get_scan_progress")).status !== "scanning";
  await until("the ordered scan has ended", scanned);
  await member.call("start_scan", { scanType: "quick" });
  await until("a scan has ended", scanned);
  const { threats } = await member.report();
  assert.deepEqual(threats.map(({ path }) => path).sort(), [one, other, theirs].sort());
  const [ref, same] = threats.filter(({ path }) => path !== theirs).map((threat) => threat.ref);
  assert.equal(same, ref);
  const seen = (await member.call("get_scan_progress")).threats;
  const quarantined = [true, "Checked again and quarantined. It can be restored from Quarantine on the laptop."];
  for (const left of [1, 0]) {
    assert.deepEqual(await member.order({ kind: "quarantine", ref }), quarantined);
    assert.equal([one, other].filter(existsSync).length, left);
  }
  assert.deepEqual(await member.order({ kind: "quarantine", ref }), [true, "It was already quarantined."]);
  // Who looked at the scan's result meanwhile can still decide on the rest of it.
  const { id } = seen.find(({ path }) => path === theirs);
  await member.call("quarantine_reported_threat", { threatId: id });
  assert.equal(existsSync(theirs), false);

  for (const [order, ok, detail] of [
    [{ kind: "quarantine", ref: "f00" }, false, "This laptop has no such file among its detections."],
    [{ kind: "review", ref }, true, "Nothing on the laptop needed reviewing for it."],
    [{ kind: "checks" }, true, "Its security checks run again with this report."],
    [
      { kind: "fix", ref: "firewall" },
      false,
      "Settings are changed from the console on Windows laptops only. On a Mac it is changed in the computer's own settings.",
    ],
    [
      { kind: "cutoff" },
      false,
      "Not done: only Quelvane's background service can cut this laptop off the network, and it is not running here.",
    ],
    [
      { kind: "cutoff", cutoff: { by: "Tom Finch" } },
      false,
      "Not done: only Quelvane's background service can cut this laptop off the network, and it is not running here.",
    ],
    [{ kind: "Scan" }, false, "This version of Quelvane does not know how to do that."],
  ]) {
    assert.deepEqual(await member.order(order), [ok, detail]);
  }
});

test("the order to check again has the computer's parts looked at anew", async (t) => {
  const member = await Member.join(t);
  const lastLook = async () => (await member.call("get_device_health", { fresh: false })).checked_at;
  const before = await lastLook();
  assert.equal(await lastLook(), before);
  await member.order({ kind: "checks" });
  assert.notEqual(await lastLook(), before);
});

test("the console hears of every threat since joining, and of none before", async (t) => {
  const member = await Member.join(t);
  const scan = async () => {
    await member.call("start_scan", { scanType: "quick" });
    await until("a scan has ended", async () => (await member.call("get_scan_progress")).status !== "scanning");
  };
  const told = ({ threats }) => threats.map(({ path, action }) => `${basename(path)} ${action}`);

  // It looks at the same files, and may be done with them only after joining.
  await member.call("toggle_real_time_protection", { enabled: false });
  await member.call("fleet_leave");
  const before = member.file("Downloads/before.bat", suspiciousScript);
  await scan();
  await member.call("fleet_enroll", { enrollmentKey: "harbour" });
  member.seen = member.cloud.computers[1];
  assert.deepEqual(told(await member.report()), []);
  rmSync(before); // found again, it would be a new threat

  member.file("Downloads/after.bat", suspiciousScript);
  await scan();
  const found = await member.report();
  assert.deepEqual(told(found), ["after.bat reported"]);
  assert.deepEqual(found.file_states, [{ ref: found.threats[0].ref, state: "needs_action" }]);
  const { threats } = await member.call("get_scan_progress");
  await member.call("quarantine_reported_threat", {
    threatId: threats.find(({ path }) => path.endsWith("after.bat")).id,
  });
  const settled = await member.report();
  assert.deepEqual(told(settled), ["after.bat quarantined"]);
  assert.deepEqual(settled.file_states, [{ ref: found.threats[0].ref, state: "quarantined" }]);

  for (let i = 0; i < 60; i++) member.file(`Downloads/${i}.bat`, suspiciousScript);
  await scan();
  const sent = [await member.report(), await member.report()].map(told);
  assert.deepEqual([sent[0].length, new Set([...sent[0], ...sent[1].slice(0, 10)]).size], [50, 60]);
});

/** The program rests a hundred times as long as it works for a company, and checks make that work ten times longer. */
const notWhileChecked = { skip: process.env.PRESET === "tsan" && "it may rest for minutes" };

test("whoever dies, leaves or comes back, no order is carried out twice and none stays unanswered", notWhileChecked, async (t) => {
  const member = await Member.join(t);
  const rounds = Number(process.env.ROUNDS ?? 8);
  const ordered = [];
  const order = (count) => {
    for (let i = 0; i < count; i++) {
      const kind = ["checks", "scan", "review", "fix"][i % 4];
      ordered.push(member.cloud.order({ kind, ref: "x", scan_type: i % 8 === 1 ? "quick" : "none" }).id);
    }
  };
  order(300); // more than there is room for
  for (let round = 0; round < rounds; round++) {
    order(4);
    await member.call("fleet_report_now");
    await wait(Math.random() * 150);
    if (round % 2) {
      await member.call("fleet_leave");
      await member.call("fleet_enroll", { enrollmentKey: "marlow" });
      await wait(Math.random() * 50);
    }
    await member.driver.kill();
    await member.open();
  }
  const results = () => member.cloud.computers.flatMap((computer) => computer.results);
  await until("all is answered", async () => {
    // Each report has the program rest before the next order, so asking all the time would leave it no other work.
    await member.call("fleet_report_now");
    await wait(2000);
    const answered = new Set(results().map(({ id }) => id));
    return ordered.every((id) => answered.has(id));
  }, 300); // a computer that is slow beside other tests rests for long after what a company ordered
  const begun = [...member.log().matchAll(/console action (\S+) /g)].map(([, id]) => id);
  assert.equal(new Set(begun).size, begun.length);
  const answers = new Map(ordered.map((id) => [id, new Set()]));
  for (const { id, detail } of results()) answers.get(id).add(detail);
  for (const details of answers.values()) assert.equal(details.size, 1, "one answer, however often it was sent");
  const cutShort = [...answers.values()].filter((details) => details.has("Quelvane closed before it was finished."));
  t.diagnostic(`${ordered.length} orders, ${cutShort.length} cut short`);
});

test("a console that names an order again hears what became of it, also after leaving and joining", async (t) => {
  const member = await Member.join(t);
  const { id } = member.cloud.order({ kind: "checks" });
  await member.call("fleet_report_now");
  for (const key of ["harbour", "marlow"]) {
    await until("the order is answered", () => member.seen.results.length > 0);
    await member.call("fleet_leave");
    await member.call("fleet_enroll", { enrollmentKey: key });
    member.seen = member.cloud.computers.at(-1);
    member.cloud.order({ id, kind: "checks" });
    await member.call("fleet_report_now"); // the first report after joining may have gone
  }
  const { ok, detail } = await until("the order is answered", () => member.seen.results[0]);
  assert.deepEqual([ok, detail], [true, "Its security checks run again with this report."]);
  assert.equal(member.log().split(`console action ${id}`).length, 2, "it was carried out once");
});

test("a console that orders and names without end changes nothing for the person", notWhileChecked, async (t) => {
  const member = await Member.join(t);
  member.cloud.reported = (computer) => {
    computer.organization.name = "Marlow ".repeat(1_000_000);
    while (computer.orders.length < 20_000) member.cloud.order({ kind: "review", ref: "x" });
  };
  await member.report();
  await until("it carries out orders", () => member.seen.results.length > 0);
  for (const start of ["at once", "after a restart"]) {
    const harmful = member.file("Downloads/harmful.com", eicar);
    await until(`protection works ${start}`, () => !existsSync(harmful), 10);
    await member.call("set_setting", { key: "theme", value: start });
    assert.equal((await member.call("fleet_status")).organization.length, 120);
    if (start === "at once") {
      await member.driver.kill();
      await member.open();
    }
  }
  assert.ok(member.seen.reports.length < 10, "it doesn't report all the time");
});

test("whatever is wrong with the console, the page says why, and the next good answer settles all", async (t) => {
  const member = await Member.join(t);
  await until("there is the first report", () => member.seen.reports.length > 0);
  const busy = "Quelvane's server did not answer as expected. Try again in a few minutes.";
  for (const [trouble, why] of [
    ["down", "Could not reach Quelvane. Check your internet connection and try again."],
    ["busy", busy],
    ["wrong", busy],
    ["endless", busy],
  ]) {
    member.cloud.trouble = trouble;
    await member.call("fleet_report_now");
    const failed = async () => (await member.call("fleet_status")).last_error?.startsWith(`Last report failed: ${why}`);
    await until(`the page tells of a console that is ${trouble}`, failed);
    member.cloud.trouble = undefined;
    await member.report();
    await until("a report has settled it", async () => (await member.call("fleet_status")).last_error === null);
  }
  member.cloud.trouble = "silent";
  const asked = member.cloud.askedFor("/api/v1/desktop/fleet/report").length;
  await member.call("fleet_report_now");
  await until("the console is asked", () => member.cloud.askedFor("/api/v1/desktop/fleet/report").length > asked);
  const quitting = Date.now();
  assert.equal(await member.driver.end(), 0);
  assert.ok(Date.now() - quitting < 5000);
  member.cloud.trouble = undefined;
  await member.open();
  assert.equal((await member.call("fleet_status")).last_error, null, "a report that quitting cut short did not fail");
});
