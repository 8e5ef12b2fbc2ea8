// Runs all checks: types, lint with formatting, and the tests. `--quick` skips the tests that start servers or a
// browser. Any other argument is a test file or an option for the test runner, and then only the tests run.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { nodePath, prepare, projectEnvironment, projectPath } from "./prepare.mjs";
import { runGroup } from "./runGroup.mjs";

const quick = process.argv.includes("--quick");
const chosen = process.argv.slice(2).filter((argument) => argument !== "--quick");

prepare({ forTests: true });

/** Runs while the tests do. Its output would get lost among theirs, so it is kept for later. */
async function check(name) {
  const npm = process.platform === "win32" ? "npm.cmd" : "npm";
  const child = spawn(npm, ["run", "--silent", name], { cwd: projectPath, env: projectEnvironment });
  const output = [];
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (chunk) => output.push(chunk));
  const [status] = await once(child, "close");
  return { name, hasFailed: status !== 0, output: Buffer.concat(output) };
}
const checks = Promise.all(chosen.length > 0 ? [] : ["types", "lint"].map(check));

const folder = mkdtempSync(join(tmpdir(), "ot-"));
// Some tests act as other users.
chmodSync(folder, 0o755);
// What browsers write after their tests goes with the folder. Elsewhere the paths of sockets would get too long.
const temporary = process.platform === "linux" ? { TMPDIR: folder } : {};
process.once("exit", () => {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
  } catch (error) {
    console.error(`The tests have left something behind: ${error.message}`);
  }
});
const resultsFile = join(folder, "results.json");
const testsStatus = await runGroup(
  nodePath,
  [
    join(projectPath, "node_modules", "vitest", "vitest.mjs"),
    "run",
    "--reporter=default",
    `--reporter=${join(projectPath, "scripts", "countResults.mjs")}`,
    ...(quick ? ["--exclude=**/*.slow.test.ts"] : []),
    ...chosen,
  ],
  { cwd: projectPath, env: { ...projectEnvironment, ...temporary, RESULTS_FILE: resultsFile } },
);

let results = { passed: 0, failed: 1 };
try {
  results = JSON.parse(readFileSync(resultsFile, "utf8"));
} catch (error) {
  console.error(`The test runner left no results: ${error.message}`);
}
const failedChecks = (await checks).filter(({ hasFailed }) => hasFailed);
for (const { name, output } of failedChecks) console.error(`${output}\nFailed, see above: ${name}`);
// The runner also fails when it finds no test.
const failed = Math.max(results.failed, testsStatus === 0 ? 0 : 1) + failedChecks.length;
console.log(`${results.passed} passed, ${failed} failed`);
process.exitCode = failed > 0 ? 1 : 0;
