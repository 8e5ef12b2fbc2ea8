import { type ChildProcess, fork } from "node:child_process";
import { randomUUID } from "node:crypto";
import { rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import { getServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { showNotification } from "../messages/showNotification.ts";

/** The members that the main process handles. A worker may also send others. */
export interface WorkerMessage {
  siteID?: string;
  siteMessage?: SiteMessage | string;
  /** `click` is a web address that opens when the user clicks the notification. */
  notify?: { title: string; body: string; click?: string };
  result?: unknown;
  /** Why there is no result, for people. */
  failure?: string;
}

const logger = orvelLogger.child({ thread: "main", class: "workerFork" });

/**
 * Runs a script in its own process, with the application's context and modules. The worker waits for its job (`send`)
 * and emits `done` with the result. If the worker can't be started, this logs the error and returns undefined.
 */
export function workerFork(scriptPath: string, environment: Record<string, string> = {}): ChildProcess | undefined {
  // Pass the state in a file, because it can be too large for an environment variable.
  const appStatePath = join(tmpdir(), `orvel-${randomUUID()}.json`);
  const removeAppState = () => rmSync(appStatePath, { force: true });
  try {
    const appState = getServiceContainer().services.appState.getState();
    writeFileSync(appStatePath, JSON.stringify(appState), { flag: "wx", mode: 0o600 });
    const { NODE_COMPILE_CACHE, NODE_ENV, NODE_EXTRA_CA_CERTS, ORVELWP_LOG_LEVEL, UI_AUTOMATION_USER_DATA_DIR } =
      process.env;
    const { PROCESSOR_ARCHITECTURE, PROCESSOR_ARCHITEW6432 } = process.env;
    const worker = fork(scriptPath, [processContext.shellPaths!.appPath], {
      execArgv: ["--enable-source-maps", "--import", new URL("prepareWorker.ts", import.meta.url).href],
      env: {
        // Without it, each worker would translate its modules again.
        NODE_COMPILE_CACHE,
        NODE_ENV,
        // Some networks have a proxy whose certificates nobody else knows.
        NODE_EXTRA_CA_CERTS,
        ORVELWP_LOG_LEVEL,
        UI_AUTOMATION_USER_DATA_DIR,
        PROCESSOR_ARCHITECTURE,
        PROCESSOR_ARCHITEW6432,
        workerProcessExtras: JSON.stringify({ ...processContext, endpoints, appStatePath, parentPid: process.pid }),
        ...environment,
      },
      stdio: ["ignore", "inherit", "inherit", "ipc"],
    });
    worker.on("error", (error) => {
      removeAppState();
      logger.error(`The worker ${scriptPath} could not be reached.`, { error });
    });
    worker.on("exit", removeAppState);
    worker.on("message", (message) => relay(worker, Object(message) as WorkerMessage));
    return worker;
  } catch (error) {
    removeAppState();
    logger.error(`The worker ${scriptPath} could not be started.`, { error });
    return undefined;
  }
}

function relay(worker: ChildProcess, { siteID, siteMessage, notify, result }: WorkerMessage): void {
  if (siteID && siteMessage) sendIPCEvent("updateSiteMessage", siteID, siteMessage);
  if (notify) showNotification({ ...notify, silent: true });
  if (result) worker.emit("done", result);
}
