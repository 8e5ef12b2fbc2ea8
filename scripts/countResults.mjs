// Counts what passed and what failed, as a reporter of the test runner. It writes the numbers to the file that
// `RESULTS_FILE` names.
import { writeFileSync } from "node:fs";

export default class ResultCounter {
  onTestRunEnd(files, errorsOutsideTests) {
    const tests = files.flatMap((file) => [...file.children.allTests()]);
    const count = (state) => tests.filter((test) => test.result().state === state).length;
    // When a file doesn't load or a `beforeAll` fails, the tests that need it don't run, so none of them has failed.
    const groups = files.flatMap((file) => [file, ...file.children.allSuites()]);
    const broken = groups.filter((group) => group.errors().length > 0);
    const failed = count("failed") + broken.length + errorsOutsideTests.length;
    writeFileSync(process.env.RESULTS_FILE, JSON.stringify({ passed: count("passed"), failed }));
  }
}
