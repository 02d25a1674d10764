// Stands in for the protection service: on this computer alone, in memory, with one file a feature in requests/. Only the
// programs that tests use can be led here. Tests read `asked` to see what reached it, and set `trouble` to see what the
// program makes of it.
import { createHash } from "node:crypto";
import http from "node:http";
import { text } from "node:stream/consumers";
import { addBackups } from "./requests/backups.mjs";
import { addFleet } from "./requests/fleet.mjs";
import { addNetworkCutoff } from "./requests/network-cutoff.mjs";
import { addQuarantine } from "./requests/quarantine.mjs";
import { addRecords } from "./requests/records.mjs";
import { addScans } from "./requests/scans.mjs";
import { addStatus } from "./requests/status.mjs";
import { addUninstallLock } from "./requests/uninstall-lock.mjs";
import { addWebProtection } from "./requests/web-protection.mjs";

const features = [
  addStatus,
  addBackups,
  addFleet,
  addQuarantine,
  addRecords,
  addScans,
  addUninstallLock,
  addNetworkCutoff,
  addWebProtection,
];

/** Each says what happens to a request; `answer` carries it out and gives the reply. */
const troubles = {
  away: (_, response) => response.destroy(),
  silent: () => {},
  /** It does what it is asked, and dies before it says so. */
  dying: (answer, response) => response.destroy(void answer()),
  refuses: (answer, response, { op }) => give(response, op === "status" ? answer() : { refused: "Not now." }),
  "wants-admin": (answer, response, { op, isApproved }) => {
    const goesOn = isApproved || op === "status" || op === "approve";
    give(response, goesOn ? answer() : { needs_admin: "An administrator must approve this." });
  },
  declined: (answer, response, asked) => {
    if (asked.op === "approve") return give(response, { refused: "The administrator said no." });
    troubles["wants-admin"](answer, response, asked);
  },
};

const give = (response, reply) => response.end(JSON.stringify(reply));

export class ProtectionService {
  /** Every request, oldest first: {op, ...arguments}. */
  asked = [];
  /** What is wrong with the service: a name from `troubles`, or nothing. */
  trouble;
  #answers = new Map();
  #approved = new Set();
  #server;

  static async start() {
    const service = new ProtectionService();
    for (const add of features) add(service);
    service.answer("approve", ({ digest }) => {
      service.#approved.add(digest);
      return { done: true };
    });
    service.#server = http.createServer((request, response) => service.#take(request, response));
    await new Promise((ready) => service.#server.listen(0, "127.0.0.1", ready));
    service.url = `http://127.0.0.1:${service.#server.address().port}`;
    return service;
  }

  /** What leads a program here. */
  get environment() {
    return { QUELVANE_PROTECTION_SERVICE: this.url };
  }

  /** For who runs it by hand. */
  get help() {
    return `The protection service's stand-in is at ${this.url}
  /stand-in/asked             what it was asked
  /stand-in/trouble/away      it goes away; also silent, dying, refuses, wants-admin or declined; "none" ends it`;
  }

  /**
   * Adds or replaces the answer to an operation. `give` gets the request, {op, ...arguments}, and returns one reply:
   * {status}, {done: true}, {data}, {refused: reason} or {needs_admin: reason}. Nothing means done.
   */
  answer(op, give) {
    this.#answers.set(op, give);
  }

  askedFor(op) {
    return this.asked.filter((request) => request.op === op);
  }

  close() {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #take(request, response) {
    const [, page, name] = request.url.match(/^\/stand-in\/(asked|trouble)\/?(.*)$/) ?? [];
    if (page === "asked") return response.end(JSON.stringify(this.asked, null, 2) + "\n");
    if (page === "trouble") {
      this.trouble = name in troubles ? name : undefined;
      return response.end(`${this.trouble ?? "all is well"}\n`);
    }
    if (request.method !== "POST") return response.writeHead(404).end();
    const body = await text(request);
    const asked = JSON.parse(body);
    this.asked.push(asked);
    const answer = () => this.#replyTo(asked);
    if (!this.trouble) return give(response, answer());
    // An approval holds for this very request, once.
    const isApproved = this.#approved.delete(createHash("sha256").update(body).digest("hex"));
    return troubles[this.trouble](answer, response, { op: asked.op, isApproved });
  }

  #replyTo(asked) {
    const give = this.#answers.get(asked.op);
    return give ? (give(asked) ?? { done: true }) : { refused: `The stand-in does not know "${asked.op}".` };
  }
}
