import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { askOrvel } from "../../../../../test/support/askOrvel.ts";
import { createSite } from "../../../../../test/support/createSite.ts";
import { Orvel } from "../../../../../test/support/startOrvel.ts";
import { processContext } from "../../../../shared/processContext.ts";
import { execPromise } from "../../../../node/commands/execPromise.ts";
import { endProcesses } from "./endProcesses.ts";
import { listProcesses } from "./listProcesses.ts";
import { endServicesAtQuit } from "./strayProcesses.ts";

const isLinux = process.platform === "linux";

let folder: string;
let server: string;
let started: ChildProcess[];

async function start(program: string, ...args: string[]): Promise<ChildProcess> {
  // Like real servers, the program must not belong to the terminal in which these tests may run.
  const child = spawn(program, args, { stdio: ["ignore", "pipe", "ignore"], detached: true });
  started.push(child);
  await once(child, "spawn");
  return child;
}

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null;

beforeEach(() => {
  started = [];
  folder = mkdtempSync(join(tmpdir(), "orvel-stray-"));
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/extraResources", userDataPath: folder };
  const packageFolder = join(folder, "vuzereror-services", "sleeper-1.0.0+1");
  mkdirSync(packageFolder, { recursive: true });
  mkdirSync(join(folder, "run"));
  server = join(packageFolder, "sleeper");
  copyFileSync("/bin/sleep", server);
});
afterEach(() => {
  for (const child of started) child.kill("SIGKILL");
  rmSync(folder, { recursive: true });
});

/** A server that prints a line when it is asked to exit, and creates a file just before it exits. */
async function startSlow(endMs: number): Promise<ChildProcess> {
  const script = join(folder, "vuzereror-services", `slow-${endMs}.sh`);
  writeFileSync(
    script,
    `trap 'echo asked; sleep ${endMs / 1000}; touch ${folder}/ended; exit 0' TERM; echo ready; while :; do sleep 0.05; done`,
  );
  const slow = await start("/bin/sh", script);
  await once(slow.stdout!, "data");
  return slow;
}

test.runIf(isLinux)(
  "a start waits until an earlier run's servers have ended, and a reader of their log goes on",
  async () => {
    await startSlow(500);
    const log = join(folder, "run", "error.log");
    writeFileSync(log, "");
    const reader = await start("tail", "-f", log);

    const module = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);
    const application = `
    import { processContext } from ${module("../../../../shared/processContext.ts")};
    import { waitForStrayProcesses } from ${module("./strayProcesses.ts")};
    processContext.shellPaths = ${JSON.stringify(processContext.shellPaths)};
    void waitForStrayProcesses();
    await waitForStrayProcesses();`;
    await execPromise(process.execPath, ["--input-type=module", "--eval", application]);
    expect(existsSync(join(folder, "ended"))).toBe(true);
    expect(hasEnded(reader)).toBe(false);
  },
);

test.runIf(isLinux)("a server that does not listen is killed, and one that came later is not", async () => {
  const stubborn = await startSlow(60_000);
  const asked = (await listProcesses()).filter(({ pid }) => pid === stubborn.pid);
  const end = endProcesses(asked, 300);
  await once(stubborn.stdout!, "data");
  const nextServer = await start(server, "60");
  expect(await end).toEqual([]);
  await expect.poll(() => stubborn.signalCode).toBe("SIGKILL");
  expect(hasEnded(nextServer)).toBe(false);
});

test.runIf(isLinux)("what still runs after the quit is asked to end by a process of its own", async () => {
  const slow = await startSlow(0);
  endServicesAtQuit();
  await once(slow, "exit");
  expect(slow.exitCode).toBe(0);
});

test.runIf(isLinux)("a site starts although the last run was killed and has left a database that hangs", async () => {
  await using killed = await Orvel.start();
  await killed.nextWindow();
  await createSite(killed, "shop", {
    "index.php": '<?php new mysqli("localhost", "root", "vkqz", "local"); echo "bread";',
  });
  const startSite = `mutation { startSite(id: "shop") { httpPort } }`;
  await askOrvel(killed, startSite);
  const database = (await listProcesses()).find(
    ({ executable }) => executable.startsWith(killed.userDataPath) && executable.endsWith("mysqld"),
  );
  process.kill(database!.pid, "SIGSTOP");
  killed.process.kill("SIGKILL");
  await killed.ended();

  await using orvel = await Orvel.start({ home: killed.home });
  const { startSite: site } = await askOrvel<{ startSite: { httpPort: number } }>(orvel, startSite);
  const page = await fetch(`http://localhost:${site.httpPort}/`);
  expect(await page.text()).toBe("bread");
});
