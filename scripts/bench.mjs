// Measures the application against the same work done by hand: `npm run bench`, with a word to choose by.
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { nodePath, prepare, projectEnvironment, projectPath } from "./prepare.mjs";

prepare({ forTests: true });
const { status } = spawnSync(nodePath, [join(projectPath, "bench", "run.ts"), ...process.argv.slice(2)], {
  env: projectEnvironment,
  stdio: "inherit",
});
process.exitCode = status ?? 1;
