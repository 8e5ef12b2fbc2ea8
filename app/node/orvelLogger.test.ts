import { type ChildProcessByStdio, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { afterEach, beforeEach, expect, test } from "vitest";

const module = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-logs-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Runs a script in its own process, because the logger reads its settings when it loads. */
function start(script: string, env: Record<string, string> = {}): ChildProcessByStdio<null, Readable, null> {
  const paths = { appPath: "/opt/app", resourcesPath: "/opt/extra", userDataPath: folder };
  const code = `
    import { processContext } from ${module("../shared/processContext.ts")};
    import { orvelLogger } from ${module("./orvelLogger.ts")};
    Object.assign(processContext, { shellPaths: ${JSON.stringify(paths)}, orvelVersion: "10.2.0" });
    const logger = orvelLogger.child({ thread: "main", class: "RouterService" });
    ${script}`;
  return spawn(process.execPath, ["--input-type=module", "--eval", code], {
    stdio: ["ignore", "pipe", "inherit"],
    // On macOS, the logs are in the home folder.
    env: { HOME: folder, ...env },
  });
}

const consoleOf = (script: string, env?: Record<string, string>) => text(start(script, env).stdout);

const logFolder = () => (process.platform === "darwin" ? join(folder, "Library", "Logs") : folder);
const records = (name: string) =>
  readFileSync(join(logFolder(), name), "utf8")
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line) as Record<string, unknown>);

test.each([
  [{ NODE_ENV: "production" }, ["error", "warn", "info"]],
  [{ NODE_ENV: "production", ORVELWP_LOG_LEVEL: "verbose" }, ["error", "warn", "info", "http", "verbose"]],
  [{ ORVELWP_LOG_LEVEL: "INFO" }, ["error", "warn", "info", "http", "verbose", "debug"]],
])("with %j the console shows %j, and the files keep what they always keep", async (env, onConsole) => {
  const levels = ["error", "warn", "info", "http", "verbose", "debug", "silly"];
  const output = await consoleOf(`for (const level of ${JSON.stringify(levels)}) logger[level]("text");`, env);
  expect([...output.matchAll(/\[(\w+)\] \[main\] RouterService: text$/gm)].map(([, level]) => level)).toEqual(
    onConsole,
  );
  expect(records("orvel-vuzereror.log").map(({ level }) => level)).toEqual(["error", "warn"]);
  expect(records("orvel-vuzereror-verbose.log").map(({ level }) => level)).toEqual(levels.slice(0, -1));
});

test("a record tells who wrote it, when, and what came with it", async () => {
  const output = await consoleOf(`
    logger.info("Started", { siteId: "abc" });
    logger.error("Could not stop:", new TypeError("no process"));
    logger.warn(new Error("odd"));`);
  expect(output).toMatch(/^.*\d.* \[info\] \[main\] RouterService: Started -- {"siteId":"abc"}$/m);
  const [started, stopped, odd] = records("orvel-vuzereror-verbose.log");
  expect(started).toEqual({
    level: "info",
    message: "Started",
    thread: "main",
    class: "RouterService",
    siteId: "abc",
    timestamp: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/) as string,
  });
  expect(stopped).toMatchObject({
    message: "Could not stop: no process",
    stack: expect.stringContaining("TypeError: no process\n") as string,
  });
  expect(odd).toMatchObject({ message: "odd", stack: expect.stringContaining("Error: odd\n") as string });
});

test("nothing written before the end is lost, and ten files are kept", async () => {
  await consoleOf(
    `
    for (let line = 1; line <= 26_000; line++) logger.warn(String(line).padEnd(400));
    process.exit();`,
    { ORVELWP_LOG_LEVEL: "error" },
  );
  const names = ["orvel-vuzereror.log", ...[1, 2, 3, 4, 5, 6, 7, 8, 9].map((age) => `orvel-vuzereror${age}.log`)];
  expect(
    readdirSync(logFolder())
      .filter((name) => !name.includes("verbose"))
      .toSorted(),
  ).toEqual(names.toSorted());
  const lines = names
    .toReversed()
    .flatMap((name) => records(name))
    .map(({ message }) => Number(message));
  expect(lines.at(-1)).toBe(26_000);
  expect(lines).toEqual(lines.map((_, index) => lines[0]! + index));
  expect(statSync(join(logFolder(), names[1]!)).size).toBeGreaterThanOrEqual(1_048_576);
});

test("the application outlives whoever reads its console", async () => {
  const child = start(`
    import { setTimeout as delay } from "node:timers/promises";
    for (const message of ["first", "second", "third"]) {
      await delay(50);
      logger.error(message);
    }`);
  child.stdout.destroy();
  expect(await once(child, "exit")).toEqual([0, null]);
  expect(records("orvel-vuzereror.log")).toHaveLength(3);
});
