// Starts the relay of Live Links: `npm run relay -- --cert <file> --key <file>`. A server needs nothing else of the project.
import { spawn } from "node:child_process";
import { join } from "node:path";
import { installPackages, nodePath, projectPath } from "./prepare.mjs";

installPackages();
const relay = spawn(nodePath, [join(projectPath, "relay", "run.ts"), ...process.argv.slice(2)], { stdio: "inherit" });
// The terminal sends Ctrl-C and hang-ups to both processes.
for (const signal of ["SIGINT", "SIGHUP"]) process.on(signal, () => {});
process.on("SIGTERM", () => relay.kill());
relay.on("exit", (code) => {
  process.exitCode = code ?? 1;
});
