import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { processContext } from "../../../../shared/processContext.ts";
import type { DesktopShell } from "../../../../shell/shell.ts";
import { createServiceContainer } from "../../../start/createServiceContainer.ts";
import type { Env } from "../../env.ts";
import { workerFork } from "../workerFork.ts";

// An application with one worker. It reports the worker's process id when the worker is at work, or with "starting" at
// once. With "leave", it disconnects.
const [userDataPath = "", way] = process.argv.slice(2);
const appPath = fileURLToPath(new URL("../../../..", import.meta.url));
processContext.shellPaths = { appPath, resourcesPath: userDataPath, userDataPath };
createServiceContainer({ desktopShell: {} as DesktopShell, env: {} as Env });
const worker = workerFork(fileURLToPath(new URL("worker.ts", import.meta.url)))!;
const report = () => process.send!(worker.pid);
// A job that sends messages would fail without the application, so the starting worker gets one that is silent.
const messages = way === "starting" ? [] : [{ isAtWork: true }];
worker.send({ messages, waitMs: 60_000, note: join(userDataPath, "note") }, () => {
  if (way === "starting") report();
});
worker.once("message", () => {
  if (way === "leave") worker.disconnect();
  report();
});
setInterval(() => {}, 1000);
