// Runs a command with the stand-in for the cloud service beside it: node tests/cloud/beside.mjs COMMAND [ARGUMENT ...]
import { spawn } from "node:child_process";
import { CloudService } from "./service.mjs";

const cloud = await CloudService.start();
const [command, ...args] = process.argv.slice(2);
console.log(`
The cloud service's stand-in is at ${cloud.url}
  /stand-in/asked             what it was asked
  /stand-in/trouble/silent    gives it a bad day: slow, silent, wrong, busy or down; "none" ends it
`);

const program = spawn(command, args, { env: { ...process.env, ...cloud.environment }, stdio: "inherit" });
process.on("SIGINT", () => {}); // Ctrl+C reaches the program by itself
process.on("SIGTERM", () => program.kill());
program.on("error", (error) => {
  console.error(error.message);
  cloud.close();
  process.exitCode = 1;
});
program.on("exit", (code) => {
  cloud.close();
  process.exitCode = code ?? 1;
});
