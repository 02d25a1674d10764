// Runs a command with stand-ins for services beside it:
//   node tests/beside.mjs [--with-cloud] [--with-service] COMMAND [ARGUMENT ...]
import { spawn } from "node:child_process";
import { CloudService } from "./cloud/service.mjs";
import { ProtectionService } from "./protection_service/service.mjs";

const kinds = { "--with-cloud": CloudService, "--with-service": ProtectionService };

const words = process.argv.slice(2);
const services = [];
while (words[0] in kinds) services.push(await kinds[words.shift()].start());
for (const service of services) console.log(`\n${service.help}`);
const close = () => services.forEach((service) => service.close());

const [command, ...args] = words;
const env = Object.assign({}, process.env, ...services.map((service) => service.environment));
const program = spawn(command, args, { env, stdio: "inherit" });
process.on("SIGINT", () => {}); // Ctrl+C reaches the program by itself
process.on("SIGTERM", () => program.kill());
program.on("error", (error) => {
  console.error(error.message);
  close();
  process.exitCode = 1;
});
program.on("exit", (code) => {
  close();
  process.exitCode = code ?? 1;
});
