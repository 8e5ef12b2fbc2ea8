// Starts the application: `npm start`, with arguments after `--`.
import { spawn } from "node:child_process";
import { join } from "node:path";
import { nodePath, prepare, projectEnvironment, projectPath } from "./prepare.mjs";

prepare();

const application = spawn(nodePath, [join(projectPath, "app", "main", "main.ts"), ...process.argv.slice(2)], {
  env: projectEnvironment,
  stdio: "inherit",
});
// The terminal sends Ctrl-C to both; the application decides when it ends.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
  process.on(signal, () => signal !== "SIGINT" && application.kill(signal));
}
application.on("exit", (code, signal) => {
  process.exitCode = code ?? (signal ? 1 : 0);
});
