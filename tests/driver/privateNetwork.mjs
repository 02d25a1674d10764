// A network that holds nothing but what a test puts there: its own names, addresses and web servers.
import { spawnSync } from "node:child_process";
import dgram from "node:dgram";
import { writeFileSync } from "node:fs";
import http from "node:http";
import https from "node:https";
import net from "node:net";
import test from "node:test";
import tls from "node:tls";
import { fileURLToPath } from "node:url";

const inside = "QUELVANE_PRIVATE_NETWORK";

/** 203.0.113.0/24 stands for the internet, 192.168.7.0/24 for somebody's own network. Files are changed for us alone. */
const setUp = `
ip link set lo up
ip address add 203.0.113.1/24 dev lo
ip address add 192.168.7.1/24 dev lo
mount -t tmpfs none /tmp
echo "nameserver 127.0.0.1" > /tmp/resolv.conf
echo "127.0.0.1 localhost" > /tmp/hosts
mount --bind /tmp/resolv.conf /etc/resolv.conf
mount --bind /tmp/hosts /etc/hosts
exec "$@"`;

export const isInPrivateNetwork = Boolean(process.env[inside]);

/** Runs a file in such a network, where the system gives anybody one. `through` is a command that runs the rest. */
export function runInPrivateNetwork(file, args = [], options = {}, through = []) {
  const { NODE_TEST_CONTEXT, ...env } = process.env;
  const command = ["bash", "-ec", setUp, "--", ...through, process.execPath, ...args, fileURLToPath(file)];
  return spawnSync("unshare", ["-Urnm", ...command], { env: { ...env, [inside]: "1" }, encoding: "utf8", ...options });
}

const hasNetworks = spawnSync("unshare", ["-Urnm", "true"]).status === 0;

/** Runs the tests that `define` defines there, by running their file again. They fail together. */
export function testInPrivateNetwork(name, file, define, through) {
  if (isInPrivateNetwork) return define();
  test(name, { skip: !hasNetworks && "no network of one's own here" }, () => {
    const run = runInPrivateNetwork(file, ["--test"], {}, through);
    if (run.status !== 0) throw new Error(run.stdout + run.stderr);
  });
}

export function setHosts(lines) {
  writeFileSync("/etc/hosts", `127.0.0.1 localhost\n${lines}\n`);
}

/** Connects whoever asked a proxy with a secure website, and says so first. */
function lead(socket, address, agreed) {
  const way = net.connect(443, address, () => socket.write(agreed));
  way.on("error", () => socket.destroy());
  socket.on("error", () => way.destroy());
  socket.pipe(way).pipe(socket);
}

/** Names and servers, which end with the network. */
export class Network {
  /** By name: its IPv4 address, or nothing for a name that nobody has. */
  names = {};
  /** A name server that never answers. */
  isSilent = false;
  /** How many milliseconds the name server takes. */
  late = 0;
  #open = [];

  static async start() {
    const network = new Network();
    const socket = dgram.createSocket("udp4");
    socket.on("message", (question, from) => {
      if (network.isSilent) return;
      setTimeout(() => socket.send(network.#answer(question), from.port, from.address), network.late);
    });
    await new Promise((ready) => socket.bind(53, "127.0.0.1", ready));
    network.#open.push(() => socket.close());
    return network;
  }

  #answer(question) {
    const labels = [];
    let at = 12;
    for (; question[at]; at += question[at] + 1)
      labels.push(question.toString("latin1", at + 1, at + 1 + question[at]));
    const end = at + 5;
    const address = this.names[labels.join(".").toLowerCase()];
    const wantsIpv4 = question.readUInt16BE(at + 1) === 1;
    const head = Buffer.from(question.subarray(0, 12));
    head.writeUInt16BE(address ? 0x8180 : 0x8183, 2);
    const record =
      address && wantsIpv4 ? [0xc0, 12, 0, 1, 0, 1, 0, 0, 0, 60, 0, 4, ...address.split(".").map(Number)] : [];
    head.writeUInt16BE(record.length ? 1 : 0, 6);
    head.writeUInt32BE(0, 8);
    return Buffer.concat([head, question.subarray(12, end), Buffer.from(record)]);
  }

  async #listen(server, port, address) {
    const open = new Set();
    server.on("connection", (socket) => {
      open.add(socket);
      socket.on("error", () => {});
      socket.on("close", () => open.delete(socket));
    });
    server.on("tlsClientError", () => {});
    await new Promise((ready, failed) => server.on("error", failed).listen(port, address, ready));
    const close = () => {
      server.close();
      for (const socket of open) socket.destroy();
    };
    this.#open.push(close);
    return close;
  }

  /** A secure website. `chain` are the certificates of its makers, and `withdrawn` what these say of it. */
  website(address, { key, own }, { chain = [], withdrawn, asked, port = 443, late = 0, ciphers } = {}) {
    const server = tls.createServer({ key, cert: [own, ...chain].join(""), ciphers }, (socket) => {
      socket.on("data", (data) => asked?.push(data.toString()));
    });
    if (withdrawn) server.on("OCSPRequest", (_own, _maker, answer) => answer(null, withdrawn));
    if (late) {
      const [take] = server.listeners("connection");
      server.off("connection", take);
      server.on("connection", (socket) => setTimeout(() => take.call(server, socket), late));
    }
    return this.#listen(server, port, address);
  }

  /** Plain http, or whatever `take` makes of the connection. */
  plain(address, answer, port = 80) {
    return this.#listen(http.createServer(answer), port, address);
  }
  socket(address, take, port = 443) {
    return this.#listen(net.createServer(take), port, address);
  }

  /** A web proxy on port 3128, secure with a certificate. `ways` say where it leads "host:port". */
  proxy(address, made, ways) {
    const server = made ? https.createServer({ key: made.key, cert: made.own }) : http.createServer();
    server.on("connect", (request, socket) => lead(socket, ways[request.url], "HTTP/1.1 200 OK\r\n\r\n"));
    return this.#listen(server, 3128, address);
  }
  /** The same for SOCKS 5, where whoever asks leaves names to it. */
  socksProxy(address, ways) {
    const take = (socket) =>
      socket.once("data", () => {
        socket.write(Buffer.from("0500", "hex"));
        socket.once("data", (request) => {
          const end = 5 + request[4];
          const site = `${request.toString("latin1", 5, end)}:${request.readUInt16BE(end)}`;
          lead(socket, ways[site], Buffer.from("05000001000000000000", "hex"));
        });
      });
    return this.socket(address, take, 3128);
  }

  close() {
    for (const close of this.#open) close();
  }
}
