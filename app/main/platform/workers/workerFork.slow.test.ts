import { fork } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { endpoints, moveEndpoints } from "../../../shared/constants/endpoints.ts";
import { connectBroadcast } from "../../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import type { Env } from "../env.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import { childProcessMessagePromiseFactory } from "./childProcessMessagePromiseFactory.ts";
import { runWorker } from "./runWorker.ts";
import { workerFork } from "./workerFork.ts";

const scriptPath = fileURLToPath(new URL("testing/worker.ts", import.meta.url));
const events = vi.fn<(channel: string, args: string) => void>();
const notified = vi.fn<(options: object) => void>();
const openExternal = vi.fn<(url: string) => Promise<void>>(async () => {});
let folder: string;

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-workers-"));
  processContext.shellPaths = {
    appPath: fileURLToPath(new URL("../../..", import.meta.url)),
    resourcesPath: "/extraResources",
    userDataPath: folder,
  };
  processContext.orvelVersion = "10.2.0";
  connectBroadcast({ toWindow: events, toMainProcess: () => {} });
  class Notification {
    constructor(options: object) {
      notified(options);
    }
    show() {}
    on(_event: "click", listener: () => void) {
      listener();
    }
  }
  const desktopShell = { Notification, desktop: { openExternal } } as unknown as DesktopShell;
  createServiceContainer({ desktopShell, env: {} as Env })
    .get("appState")
    .setState({ enabledAddons: { backups: true } }, false);
});
afterAll(() => rmSync(folder, { recursive: true }));
afterEach(() => {
  vi.unstubAllEnvs();
  vi.clearAllMocks();
});

interface Answer {
  processContext: typeof processContext;
  workerAppState: object;
  appStatePath: string;
  hadAppStateFile: boolean;
  arguments: string[];
  environment: Record<string, string>;
}

test("a worker has the application's context, its state and no other part of its environment", async () => {
  vi.stubEnv("SOME_SECRET", "sesame");
  const answer = await runWorker<Answer>(scriptPath, {});
  expect(answer.processContext).toEqual(processContext);
  expect(answer.workerAppState).toMatchObject({ enabledAddons: { backups: true } });
  expect(answer.arguments).toEqual([processContext.shellPaths!.appPath]);
  expect(answer.environment).toMatchObject({ NODE_ENV: "test" });
  expect(Object.keys(answer.environment)).not.toContain("PATH");
  expect(Object.keys(answer.environment)).not.toContain("SOME_SECRET");
  expect(answer.hadAppStateFile).toBe(false);
  expect(existsSync(answer.appStatePath)).toBe(false);
});

test("a worker reads the user's sites, and asks the services that the application asks", async () => {
  const site = { id: "shop", name: "Shop", services: {} };
  writeFileSync(join(folder, "sites.json"), JSON.stringify({ shop: site }));
  moveEndpoints({ hub: "http://127.0.0.1:4100" });
  const answer = await runWorker<{ sites: object[]; endpoints: object }>(scriptPath, { siteId: "shop" });
  expect(answer.sites).toEqual([site, site, site, { shop: site }]);
  expect(answer.endpoints).toEqual(endpoints);
});

test("the caller's variables reach the worker", async () => {
  const worker = workerFork(scriptPath, { PATH: "/opt/bin" })!;
  worker.send({});
  const [answer] = (await once(worker, "done")) as [Answer];
  expect(answer.environment.PATH).toBe("/opt/bin");
});

test.each([
  [{ exit: 0 }, "code 0"],
  [{ messages: [{ result: 0 }, { result: "" }], exit: 3 }, "code 3"],
])("the caller of a worker that ends without a result learns of it: %j", async (job, reason) => {
  await expect(runWorker(scriptPath, job)).rejects.toThrow(`worker.ts ended without a result (${reason})`);
});

test("a worker's failure reaches the caller and the log", async () => {
  const reason = "no space left on the moon";
  await expect(runWorker(scriptPath, { fail: reason })).rejects.toThrow(new Error(reason));
  const log = join(folder, "orvel-vuzereror.log");
  expect(readFileSync(log, "utf8")).toMatch(/testWorker failed.*no space left on the moon/);
});

test("what a worker tells of its site and its user is passed on", async () => {
  const siteMessage = { label: "Compressing files", stripes: true };
  const notify = { title: "Exported", body: "Blog is ready", click: "https://orvel.example" };
  await runWorker(scriptPath, { messages: [{ siteID: "abc", siteMessage }, { consoleLog: "x" }, { notify }] });
  expect(events.mock.calls).toEqual([["updateSiteMessage", JSON.stringify(["abc", siteMessage])]]);
  expect(notified.mock.calls).toEqual([[{ title: "Exported", body: "Blog is ready", silent: true }]]);
  expect(openExternal).toHaveBeenCalledWith("https://orvel.example");
});

test("an add-on's main modules load in a worker, too", async () => {
  const addon = join(folder, "addon.mjs");
  writeFileSync(
    addon,
    `import { addIpcAsyncListener } from "@gettarnwell/orvel/main"; addIpcAsyncListener("addon:act", () => {});`,
  );
  await expect(runWorker(scriptPath, { loadAddon: addon })).resolves.toBeDefined();
});

test("without a place for the state there is no worker", async () => {
  vi.stubEnv("TMPDIR", join(folder, "gone"));
  vi.stubEnv("TEMP", join(folder, "gone"));
  expect(workerFork(scriptPath)).toBeUndefined();
  await expect(runWorker(scriptPath, {})).rejects.toThrow("could not be started");
});

/** A process that has ended may still be in the process list, but it has no command line. */
function isRunning(pid: number): boolean {
  const commandLine = `/proc/${pid}/cmdline`;
  return existsSync(commandLine) && readFileSync(commandLine, "utf8") !== "";
}

test.runIf(process.platform === "linux").each([
  ["at work", false],
  ["starting", false],
  ["leave", true],
])("a worker ends with the application, unless that has let go of it: %s", async (way, isLeft) => {
  const application = fork(fileURLToPath(new URL("testing/parent.ts", import.meta.url)), [folder, way]);
  const [pid] = (await once(application, "message")) as [number];
  while (isLeft && !existsSync(join(folder, "note"))) await delay(50);
  application.kill("SIGKILL");
  await once(application, "exit");
  // A worker that is to end may still be starting. The other one gets the time in which it could end by mistake.
  for (let waitedMs = 0; isRunning(pid) && waitedMs < (isLeft ? 500 : 10_000); waitedMs += 50) await delay(50);
  const isStillRunning = isRunning(pid);
  if (isStillRunning) process.kill(pid, "SIGKILL");
  expect(isStillRunning).toBe(isLeft);
});

test("a child process answers by name, and its end is an answer too", async () => {
  const script = join(folder, "child.mjs");
  writeFileSync(
    script,
    `process.on("message", ({ name, payload }) => {
       if (name === "end") process.exit();
       process.send({ name: "other", payload: 0 });
       process.send({ name, payload: payload * 2 });
     });`,
  );
  const ask = childProcessMessagePromiseFactory(workerFork(script)!);
  expect(await ask("double", 21)).toBe(42);
  await expect(ask("end")).rejects.toThrow('ended before it answered "end"');
  await expect(ask("double", 21)).rejects.toThrow("Channel closed");
});
