// Gives a website to check: servers that each take 50 ms to answer, in a network of their own.   website.mjs PROGRAM
import { spawn } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { Maker } from "../driver/certificates.mjs";
import { Network, isInPrivateNetwork, runInPrivateNetwork } from "../driver/privateNetwork.mjs";

const site = "www.shop.example";
const late = 50;

async function run() {
  const root = new Maker("/tmp", "Example Trust");
  const made = root.make({ names: [site] });
  writeFileSync("/tmp/trusted.pem", readFileSync("/etc/ssl/certs/ca-certificates.crt", "utf8") + root.certificate);

  const network = await Network.start();
  network.late = late;
  network.names = { [site]: "203.0.113.10", "www.msftconnecttest.com": "203.0.113.80" };
  await network.website("203.0.113.10", made, { late });
  const certificate = { sha256: made.sha256, until: made.until, issuer: root.name };
  const said = JSON.stringify({ data: { state: "seen", addresses: ["203.0.113.10"], certificate } });
  const after = (text) => (_, response) => setTimeout(() => response.end(text), late);
  await network.plain("203.0.113.80", after("Microsoft Connect Test"));
  await network.plain("127.0.0.1", after(said), 8080);

  const environment = { ...process.env, SSL_CERT_FILE: "/tmp/trusted.pem", SSL_CERT_DIR: "/none" };
  const args = [site, "http://127.0.0.1:8080", "http://www.msftconnecttest.com/connecttest.txt"];
  spawn(process.env.PROGRAM, args, { env: environment, stdio: "inherit" }).on("close", (code) => {
    network.close();
    process.exitCode = code ?? 1;
  });
}

if (isInPrivateNetwork) await run();
else {
  process.env.PROGRAM = process.argv[2];
  process.exitCode = runInPrivateNetwork(import.meta.url, [], { stdio: "inherit" }).status ?? 1;
}
