// Starts the application: `npm start`, with arguments after `--`.
import { spawn } from "node:child_process";
import { join } from "node:path";
import { nodePath, prepare, projectEnvironment, projectPath } from "./prepare.mjs";

prepare();

const application = spawn(nodePath, [join(projectPath, "app", "main", "orvel.js"), ...process.argv.slice(2)], {
  env: projectEnvironment,
  stdio: "inherit",
});
// The terminal sends Ctrl-C and hang-ups to both processes. The application decides when to quit, and a second signal
// would end it immediately. So don't pass these on.
for (const signal of ["SIGINT", "SIGHUP"]) process.on(signal, () => {});
process.on("SIGTERM", () => application.kill());
application.on("exit", (code, signal) => {
  process.exitCode = code ?? (signal ? 1 : 0);
});
