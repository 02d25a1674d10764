// The company's console: computers join it with a key, report how they stand, and hear what it orders. It is strict with
// reports, and repeats an order with every answer until a report brings its result.
import { randomBytes, randomUUID } from "node:crypto";
import { doubledMember, wrongWith } from "../form.mjs";
import { enrollmentForm, reportForm } from "../reportForm.mjs";

const stranger = { status: 401, json: { message: "Unauthenticated." } };
const refused = (message) => ({ status: 422, json: { message } });

export function addFleet(cloud) {
  /** Who can be joined, and with which key. */
  cloud.organizations = [
    { name: "Marlow & Finch", own: false, key: "marlow" },
    { name: "Harbour Lane", own: false, key: "harbour" },
    { name: "Anna's computers", own: true, key: "anna" },
  ];
  /** E-mail address → the invitation of who signs in with it: {organization, enrollment_code, own, asked, prompt}. */
  cloud.invitations = new Map();
  /**
   * Every computer that ever joined, oldest first: {id, token, organization, machine, since, reports, orders, results,
   * alerts, left}. `orders` wait for their results; `alerts` tells of each about behaviour whether it is "waiting" or
   * "reviewed".
   */
  cloud.computers = [];
  cloud.reportInterval = 60;
  /** Called with the computer for each of its reports, before the answer. */
  cloud.reported = () => {};

  const computerOf = ({ authorization }) => {
    return cloud.computers.find(({ token, left }) => authorization === `Bearer ${token}` && !left);
  };

  /**
   * Orders something of a computer, the newest when none is named: {kind, ref, scan_type, cutoff}. Its result will stand
   * in the computer's `results`.
   */
  cloud.order = (order, computer = cloud.computers.at(-1)) => {
    const given = { id: randomUUID(), ...order };
    computer.orders.push(given);
    return given;
  };
  cloud.invite = (email, name, more = {}) => {
    const { key, own } = cloud.organizations.find((organization) => organization.name === name);
    cloud.invitations.set(email, { organization: { name, own }, enrollment_code: key, own, ...more });
  };

  cloud.answer("POST /api/v1/desktop/fleet/enroll", ({ body, text }) => {
    const wrong = doubledMember(text) ?? wrongWith(body, enrollmentForm);
    if (wrong) return refused(`This enrollment can't be read: ${wrong}.`);
    const organization = cloud.organizations.find(({ key }) => key === body.enrollment_key);
    if (!organization) return refused("No organisation has this enrollment key.");
    // A computer that comes back finds the orders that it had not answered.
    const known = cloud.computers.findLast(({ machine, organization: { name } }) => {
      return machine === body.machine_id && name === organization.name;
    });
    const computer = {
      id: randomUUID(),
      token: `qvdt_${randomBytes(20).toString("hex")}`,
      organization: { name: organization.name, own: organization.own },
      machine: body.machine_id,
      since: new Date().toISOString(),
      reports: [],
      orders: known?.orders ?? [],
      results: [],
      alerts: {},
      left: false,
    };
    cloud.computers.push(computer);
    const { id, token } = computer;
    const data = { device_id: id, device_token: token, organization: computer.organization };
    return { json: { data: { ...data, report_interval_seconds: cloud.reportInterval } } };
  });

  cloud.answer("POST /api/v1/desktop/fleet/report", ({ headers, body, text }) => {
    const computer = computerOf(headers);
    if (!computer) return stranger;
    const wrong = doubledMember(text) ?? wrongWith(body, reportForm);
    if (wrong) return refused(`This report can't be read: ${wrong}.`);
    computer.reports.push(body);
    for (const result of body.action_results ?? []) {
      computer.results.push(result);
      computer.orders = computer.orders.filter(({ id }) => id !== result.id);
    }
    for (const { kind, ref } of body.threats) if (kind === "behaviour") computer.alerts[ref] ??= "waiting";
    for (const ref of body.reviewed_alerts ?? []) computer.alerts[ref] = "reviewed";
    cloud.reported(computer);
    const waiting = Object.keys(computer.alerts).filter((ref) => computer.alerts[ref] === "waiting");
    return {
      json: {
        data: {
          organization: computer.organization,
          report_interval_seconds: cloud.reportInterval,
          uninstall_lock: null,
          member_since: computer.since,
          actions: computer.orders,
          web_protection: null,
          alerts_waiting: { count: waiting.length, refs: waiting },
        },
      },
    };
  });

  cloud.answer("POST /api/v1/desktop/fleet/leave", ({ headers }) => {
    const computer = computerOf(headers);
    if (!computer) return stranger;
    computer.left = true;
    return { status: 204 };
  });

  cloud.answer("GET /api/v1/desktop/fleet/assignment", ({ account }) => {
    return account ? { json: { data: cloud.invitations.get(account.email) ?? null } } : stranger;
  });

  // By hand.
  cloud.answer("GET /stand-in/computers", () => ({ json: cloud.computers }));
  cloud.answer("GET /stand-in/order/*", ({ name, query }) => {
    if (!cloud.computers.length) return { status: 404, text: "No computer has joined.\n" };
    const cutoff = name === "cutoff" ? { cutoff: exampleCutoff() } : {};
    return { json: cloud.order({ kind: name, ...cutoff, ...query }) };
  });
  cloud.answer("GET /stand-in/invite", () => {
    const [{ email }] = cloud.accounts;
    cloud.invite(email, cloud.organizations[0].name, { asked: true });
    return { text: `${email} is invited.\n` };
  });
}

/** What comes with the order to cut a computer off. Nobody knows its code. */
function exampleCutoff() {
  return {
    organization: "Marlow & Finch",
    by: "Tom Finch",
    contact: "tom@marlow.example",
    reason: "It was seen sending spam.",
    release: {
      salt: randomBytes(16).toString("base64"),
      hash: randomBytes(32).toString("base64"),
      iterations: 600_000,
    },
    at: new Date().toISOString(),
  };
}
