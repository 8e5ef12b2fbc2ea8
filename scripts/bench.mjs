// Compares the application with the same work done by hand. `npm run bench -- <word>` chooses measurements by name.
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { nodePath, prepare, projectEnvironment, projectPath } from "./prepare.mjs";

prepare({ forTests: true });
const { status } = spawnSync(nodePath, [join(projectPath, "bench", "run.ts"), ...process.argv.slice(2)], {
  env: projectEnvironment,
  stdio: "inherit",
});
process.exitCode = status ?? 1;
