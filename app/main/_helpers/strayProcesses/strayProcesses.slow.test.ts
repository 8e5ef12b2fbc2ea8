import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { execPromise } from "../commands/execPromise.ts";
import { endServicesAtQuit } from "./strayProcesses.ts";

let folder: string;
let server: string;
let started: ChildProcess[];

async function start(program: string, ...args: string[]): Promise<ChildProcess> {
  // As servers are: apart from the terminal in which these tests may run.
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
  vi.unstubAllEnvs();
  for (const child of started) child.kill("SIGKILL");
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === "linux")(
  "at the start an earlier run's server is ended, and a reader of its log goes on",
  async () => {
    const stray = await start(server, "60");
    const log = join(folder, "run", "error.log");
    writeFileSync(log, "");
    const reader = await start("tail", "-f", log);

    const module = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);
    const application = `
      import { processContext } from ${module("../../../shared/processContext.ts")};
      import { endStrayProcesses } from ${module("./strayProcesses.ts")};
      processContext.shellPaths = ${JSON.stringify(processContext.shellPaths)};
      await endStrayProcesses();`;
    await execPromise(process.execPath, ["--input-type=module", "--eval", application]);
    await vi.waitFor(() => expect(stray.signalCode).toBe("SIGTERM"));
    expect(hasEnded(reader)).toBe(false);
  },
);

test.runIf(process.platform === "linux")(
  "after the quit a server that does not listen is killed, and one of the next run is not",
  async () => {
    const script = join(folder, "vuzereror-services", "stubborn.sh");
    writeFileSync(script, "trap 'echo asked' TERM\necho ready\nwhile :; do sleep 0.1; done");
    const stubborn = await start("/bin/sh", script);
    await once(stubborn.stdout!, "data");
    vi.stubEnv("NODE_ENV", "production");

    endServicesAtQuit();
    await once(stubborn.stdout!, "data");
    const nextServer = await start(server, "60");
    await once(stubborn, "exit");
    expect(stubborn.signalCode).toBe("SIGKILL");
    expect(hasEnded(nextServer)).toBe(false);
  },
);
