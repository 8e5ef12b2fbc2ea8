// Compares the application with the same work done by hand. `npm run bench -- <word>` chooses measurements by name.
import { join } from "node:path";
import { nodePath, prepare, projectEnvironment, projectPath } from "./prepare.mjs";
import { runGroup } from "./runGroup.mjs";

prepare({ forTests: true });
process.exitCode = await runGroup(nodePath, [join(projectPath, "bench", "run.ts"), ...process.argv.slice(2)], {
  env: projectEnvironment,
});
