// Stands in for the protection service: on this computer alone, in memory, with one file a feature in requests/. Only the
// programs that tests use can be led here. Tests set `trouble` to see what the program makes of it.
import http from "node:http";
import { json } from "node:stream/consumers";
import { addBackups } from "./requests/backups.mjs";
import { addFleet } from "./requests/fleet.mjs";
import { addStatus } from "./requests/status.mjs";

const features = [addStatus, addBackups, addFleet];

const troubles = {
  away: (_, response) => response.destroy(),
};

export class ProtectionService {
  /** What is wrong with the service: a name from `troubles`, or nothing. */
  trouble;
  #answers = new Map();
  #server;

  static async start() {
    const service = new ProtectionService();
    for (const add of features) add(service);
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
  /stand-in/trouble/away      it goes away; "none" brings it back`;
  }

  /**
   * Adds or replaces the answer to an operation. `give` gets the request, {op, ...arguments}, and returns one reply:
   * {status}, {done: true}, {data}, {refused: reason} or {needs_admin: reason}.
   */
  answer(op, give) {
    this.#answers.set(op, give);
  }

  close() {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #take(request, response) {
    const [, trouble] = request.url.match(/^\/stand-in\/trouble\/(.+)$/) ?? [];
    if (trouble) {
      this.trouble = trouble in troubles ? trouble : undefined;
      return response.end(`${this.trouble ?? "all is well"}\n`);
    }
    if (request.method !== "POST") return response.writeHead(404).end();
    const asked = await json(request);
    const answer = () => response.end(JSON.stringify(this.#replyTo(asked)));
    return this.trouble ? troubles[this.trouble](answer, response) : answer();
  }

  #replyTo(asked) {
    const give = this.#answers.get(asked.op);
    return give ? give(asked) : { refused: `The stand-in does not know "${asked.op}".` };
  }
}
