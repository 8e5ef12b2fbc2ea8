// Runs all checks: types, lint with formatting, and the tests. `--quick` skips the tests that start servers or a
// browser. Any other argument is a test file or an option for the test runner, and then only the tests run.
import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { nodePath, prepare, projectEnvironment, projectPath } from "./prepare.mjs";

const quick = process.argv.includes("--quick");
const chosen = process.argv.slice(2).filter((argument) => argument !== "--quick");

prepare({ forTests: !quick });

function run(command, args, environment) {
  const env = { ...projectEnvironment, ...environment };
  return spawnSync(command, args, { cwd: projectPath, env, stdio: "inherit" }).status === 0;
}
const npmScript = (name) => run(process.platform === "win32" ? "npm.cmd" : "npm", ["run", "--silent", name]);

const failedChecks = chosen.length > 0 ? [] : ["types", "lint"].filter((name) => !npmScript(name));

const folder = mkdtempSync(join(tmpdir(), "orvel-test-"));
const resultsFile = join(folder, "results.json");
const testsPass = run(
  nodePath,
  [
    join(projectPath, "node_modules", "vitest", "vitest.mjs"),
    "run",
    "--reporter=default",
    `--reporter=${join(projectPath, "scripts", "countResults.mjs")}`,
    ...(quick ? ["--exclude=**/*.slow.test.ts"] : []),
    ...chosen,
  ],
  { RESULTS_FILE: resultsFile },
);

let results = { passed: 0, failed: 1 };
try {
  results = JSON.parse(readFileSync(resultsFile, "utf8"));
} catch (error) {
  console.error(`The test runner left no results: ${error.message}`);
}
rmSync(folder, { recursive: true, force: true });
if (failedChecks.length > 0) console.error(`Failed, see above: ${failedChecks.join(", ")}`);
// The runner also fails when it finds no test.
const failed = Math.max(results.failed, testsPass ? 0 : 1) + failedChecks.length;
console.log(`${results.passed} passed, ${failed} failed`);
process.exitCode = failed > 0 ? 1 : 0;
