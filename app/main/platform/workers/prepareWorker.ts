import { readFileSync, rmSync } from "node:fs";
import { setProfileJunction } from "../../../shared/helpers/getSafePath.ts";
import { type ProcessContext, processContext } from "../../../shared/processContext.ts";
import type { AppState } from "../../../shared/types/AppState.ts";
import { moduleResolutionMain } from "../addons/moduleResolutionMain.ts";
import type { ServiceContainer } from "../serviceContainer/ServiceContainer.ts";
import { setServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { openProfileJunction } from "../../../node/openProfileJunction.ts";
import { workerAppState } from "./workerAppState.ts";
import { workerShellStub } from "./workerShellStub.ts";

// Runs in every worker before its own script, so that the process is set up when the script loads its modules.

const extras = JSON.parse(process.env.workerProcessExtras!) as ProcessContext & {
  appStatePath: string;
  parentPid: number;
};
const { appStatePath, parentPid, ...context } = extras;
Object.assign(processContext, context);
Object.assign(workerAppState, JSON.parse(readFileSync(appStatePath, "utf8")) as AppState);
rmSync(appStatePath);
setProfileJunction(openProfileJunction());
moduleResolutionMain(context.shellPaths.appPath);
setServiceContainer({ services: { desktopShell: workerShellStub } } as unknown as ServiceContainer);

// If the application has ended, exit: nobody would use the result or clean up unfinished work. If the application only
// disconnects on purpose and goes on, so does the worker.
function exitWithParent(): void {
  setTimeout(() => {
    // When the parent has ended, Windows keeps the old parent id, and other systems assign another parent.
    if (process.ppid !== parentPid || !isRunning(parentPid)) process.exit(1);
  }, 200).unref();
}
// The connection may already have been lost while this process was starting.
if (process.connected) process.once("disconnect", exitWithParent);
else exitWithParent();

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
