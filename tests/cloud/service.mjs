// Stands in for the cloud service, the web console and the list of leaked passwords: on this computer alone, in memory,
// with one file a feature in paths/. Tests read `asked` to see what reached it, and set `trouble` to see what the program
// makes of a bad day.
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import http from "node:http";
import https from "node:https";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { addAccounts } from "./paths/accounts.mjs";
import { addBreaches } from "./paths/breaches.mjs";
import { addFleet } from "./paths/fleet.mjs";
import { addLeakedPasswords } from "./paths/leaked-passwords.mjs";
import { addProblems } from "./paths/problems.mjs";
import { addThreats } from "./paths/threats.mjs";
import { addUpdates } from "./paths/updates.mjs";
import { addSafeSites } from "./paths/web-protection.mjs";
import { addWebsites } from "./paths/websites.mjs";

const features = [
  addAccounts,
  addBreaches,
  addFleet,
  addLeakedPasswords,
  addProblems,
  addThreats,
  addUpdates,
  addSafeSites,
  addWebsites,
];

const troubles = {
  slow: (answer) => setTimeout(answer, 3000),
  silent: () => {},
  wrong: (_, response) => response.end("<html>Welcome to our hotel</html>"),
  busy: (_, response) => response.writeHead(503).end("busy"),
  down: (_, response) => response.destroy(),
  endless: (_, response) => response.end(Buffer.alloc(100 * 1024 * 1024, " ")),
};

/** Leads the program to nobody: no cloud service answers. */
export const noCloud = { QUELVANE_API_BASE_URL: "http://127.0.0.1:9" };

export class CloudService {
  /** Every request, oldest first: {method, path, query, headers, body}. */
  asked = [];
  /** What is wrong with every answer: a name from `troubles`, or nothing. */
  trouble;
  #answers = new Map();
  #servers = [];
  #folder;

  /** Listens in plain http at `url`, and at `secureUrl` with a certificate that only `certificate` vouches for. */
  static async start() {
    const cloud = new CloudService();
    for (const add of features) add(cloud);
    cloud.answer("GET /stand-in/trouble/*", ({ name }) => {
      cloud.trouble = name in troubles ? name : undefined;
      return { text: `${cloud.trouble ?? "all is well"}\n` };
    });
    cloud.answer("GET /stand-in/asked", () => ({ json: cloud.asked }));

    const build = fileURLToPath(new URL("../../build/test-folders", import.meta.url));
    mkdirSync(build, { recursive: true });
    cloud.#folder = mkdtempSync(join(resolve(build), "cloud-"));
    const pem = makeCertificate();
    cloud.certificate = join(cloud.#folder, "certificate.pem");
    writeFileSync(cloud.certificate, pem);
    const take = (request, response) => cloud.#take(request, response);
    cloud.url = `http://127.0.0.1:${await cloud.#listen(http.createServer(take))}`;
    cloud.secureUrl = `https://127.0.0.1:${await cloud.#listen(https.createServer({ key: pem, cert: pem }, take))}`;
    return cloud;
  }

  /** What leads a program here. */
  get environment() {
    return {
      QUELVANE_API_BASE_URL: this.url,
      QUELVANE_CONSOLE_URL: this.url,
      QUELVANE_RANGE_URL: this.url,
      SSL_CERT_FILE: this.certificate,
    };
  }

  /** For who runs it by hand. */
  get help() {
    return `The cloud service's stand-in is at ${this.url}
  /stand-in/asked             what it was asked
  /stand-in/trouble/silent    gives it a bad day: slow, silent, wrong, busy, down or endless; "none" ends it
  /stand-in/computers         who joined a company's console, with the keys "marlow", "harbour" or "anna"
  /stand-in/order/checks      orders something of the last one: checks, scan?scan_type=quick, quarantine?ref=…, review?ref=…,
                              cutoff, release or fix?ref=…
  /stand-in/invite            invites who signs in to the first company`;
  }

  /**
   * Adds or replaces an answer. `route` is "GET /path", and "*" as the last part stands for any name. `give` gets
   * {query, headers, body, text, name, account} and returns {status, json | text, headers}, or a promise of it; `account`
   * is who signed in, and `text` the body as it came.
   */
  answer(route, give) {
    this.#answers.set(route, give);
  }

  askedFor(path) {
    return this.asked.filter((request) => request.path === path);
  }

  close() {
    for (const server of this.#servers) {
      server.close();
      server.closeAllConnections();
    }
    rmSync(this.#folder, { recursive: true, force: true });
  }

  async #listen(server) {
    this.#servers.push(server);
    await new Promise((ready) => server.listen(0, "127.0.0.1", ready));
    return server.address().port;
  }

  async #take(request, response) {
    const { pathname: path, searchParams } = new URL(request.url, "http://cloud");
    const pieces = [];
    for await (const piece of request) pieces.push(piece);
    const text = Buffer.concat(pieces).toString();
    const isJson = request.headers["content-type"] === "application/json";
    const asked = {
      method: request.method,
      path,
      query: Object.fromEntries(searchParams),
      headers: request.headers,
      body: isJson ? JSON.parse(text) : text,
    };
    const answer = () => this.#give(asked, text, response);
    if (path.startsWith("/stand-in/")) return answer();
    this.asked.push(asked);
    return this.trouble ? troubles[this.trouble](answer, response) : answer();
  }

  async #give(asked, text, response) {
    const [, folder, name] = asked.path.match(/^(.*\/)([^/]*)$/);
    const give = this.#answers.get(`${asked.method} ${asked.path}`) ?? this.#answers.get(`${asked.method} ${folder}*`);
    const account = this.accountOf(asked.headers.authorization);
    const given = (await give?.({ ...asked, text, name, account })) ?? { status: 404 };
    const { status = 200, json, headers = {} } = given;
    const type = json === undefined ? "text/plain" : "application/json";
    response.writeHead(status, { "Content-Type": type, ...headers });
    response.end(json === undefined ? given.text : JSON.stringify(json));
  }
}

/** A key with the certificate that it signed itself. */
function makeCertificate() {
  const names = "subjectAltName=IP:127.0.0.1,DNS:localhost";
  const options = ["-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes", "-days", "2"];
  const output = ["-subj", "/CN=Stand-in", "-addext", names, "-keyout", "-", "-out", "-"];
  return execFileSync("openssl", ["req", "-x509", ...options, ...output], { stdio: ["ignore", "pipe", "ignore"] });
}
