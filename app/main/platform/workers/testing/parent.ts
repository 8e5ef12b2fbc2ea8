import { fileURLToPath } from "node:url";
import { processContext } from "../../../../shared/processContext.ts";
import type { DesktopShell } from "../../../../shell/shell.ts";
import { createServiceContainer } from "../../../start/createServiceContainer.ts";
import type { Env } from "../../env.ts";
import { workerFork } from "../workerFork.ts";

// An application with one worker, which reports the worker's process id. With "leave", it disconnects.
const [userDataPath = "", way] = process.argv.slice(2);
const appPath = fileURLToPath(new URL("../../../..", import.meta.url));
processContext.shellPaths = { appPath, resourcesPath: userDataPath, userDataPath };
createServiceContainer({ desktopShell: {} as DesktopShell, env: {} as Env });
const worker = workerFork(fileURLToPath(new URL("worker.ts", import.meta.url)))!;
worker.send({ waitMs: 60_000 }, () => {
  if (way === "leave") worker.disconnect();
  process.send!(worker.pid);
});
setInterval(() => {}, 1000);
