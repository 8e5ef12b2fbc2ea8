import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startApplication, type TestApplication } from "../testing/startApplication.ts";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";

function start(userDataPath: string): Promise<TestApplication> {
  return startApplication({ userDataPath, env: { ORVEL_WINDOWS: "address", TMPDIR: createTemporaryFolder() } });
}

const takeLock = (application: TestApplication) =>
  application.run((shell, kept) => {
    kept.heard ??= [];
    shell.app.on("second-instance", (argv) => kept.heard.push(argv));
    return shell.app.requestSingleInstanceLock();
  });

test.each([
  ["a short path", "data"],
  ["a path too long for a socket", "a-user-with-a-long-name/".repeat(6)],
])("a second instance hands its arguments to the first, with %s", async (_name, folder) => {
  const userDataPath = join(createTemporaryFolder(), folder);
  const [first, second] = [await start(userDataPath), await start(userDataPath)];
  expect(await takeLock(first)).toBe(true);

  const startedAt = Date.now();
  expect(await takeLock(second)).toBe(false);
  // Who finds nobody to hear it tries again for five seconds.
  expect(Date.now() - startedAt).toBeLessThan(4500);
  await expect.poll(() => first.run((_shell, kept) => kept.heard[0])).toContain(userDataPath);
});

test("the lock of a killed instance goes to exactly one of those that come next", async () => {
  const userDataPath = createTemporaryFolder();
  const first = await start(userDataPath);
  expect(await takeLock(first)).toBe(true);
  const next = await Promise.all(Array.from({ length: 5 }, () => start(userDataPath)));
  await first.kill();

  const taken = await Promise.all(next.map(takeLock));
  expect(taken.filter(Boolean)).toHaveLength(1);
  const holder = next[taken.indexOf(true)];
  await expect.poll(() => holder?.run((_shell, kept) => kept.heard.length)).toBe(4);
});

test("an application that relaunches itself ends first, and the next one has the lock", async () => {
  const userDataPath = createTemporaryFolder();
  const application = await start(userDataPath);
  expect(await takeLock(application)).toBe(true);
  await application.run(({ app }) => {
    app.relaunch();
    app.on("before-quit", () => {
      // Other exit handlers may still be running when the next process has already started.
      const until = Date.now() + 200;
      process.once("exit", () => {
        while (Date.now() < until);
      });
    });
    setTimeout(() => app.quit());
  });
  const report = join(userDataPath, "relaunched");
  await expect.poll(() => existsSync(report) && readFileSync(report, "utf8")).toBe("true");
});
