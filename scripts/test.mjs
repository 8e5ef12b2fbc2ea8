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

function run(command, args) {
  return spawnSync(command, args, { cwd: projectPath, env: projectEnvironment, stdio: "inherit" }).status === 0;
}
const npmScript = (name) => run(process.platform === "win32" ? "npm.cmd" : "npm", ["run", "--silent", name]);

const checksPass = chosen.length > 0 || ["types", "lint"].map(npmScript).every(Boolean);

const results = mkdtempSync(join(tmpdir(), "orvel-test-"));
const resultsFile = join(results, "results.json");
const testsPass = run(nodePath, [
  join(projectPath, "node_modules", "vitest", "vitest.mjs"),
  "run",
  "--reporter=default",
  "--reporter=json",
  `--outputFile.json=${resultsFile}`,
  ...(quick ? ["--exclude=**/*.slow.test.ts"] : []),
  ...chosen,
]);

let summary = "0 passed, 1 failed";
try {
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(resultsFile, "utf8"));
  summary = `${numPassedTests} passed, ${numFailedTests} failed`;
} catch (error) {
  console.error(`The test runner left no results: ${error.message}`);
}
rmSync(results, { recursive: true, force: true });
if (!checksPass) console.error("Types or lint failed: see above.");
console.log(summary);
process.exitCode = checksPass && testsPass ? 0 : 1;
