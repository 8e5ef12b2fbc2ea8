import { readFileSync, rmSync } from "node:fs";
import { type endpoints, moveEndpoints } from "../../../shared/constants/endpoints.ts";
import { setProfileJunction } from "../../../shared/helpers/getSafePath.ts";
import { connectSiteRegistry } from "../../../shared/models/Site.ts";
import { type ProcessContext, processContext } from "../../../shared/processContext.ts";
import type { AppState } from "../../../shared/types/AppState.ts";
import { moduleResolutionMain } from "../addons/moduleResolutionMain.ts";
import type { ServiceContainer } from "../serviceContainer/ServiceContainer.ts";
import { setServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { openProfileJunction } from "../../../node/openProfileJunction.ts";
import { workerAppState } from "./workerAppState.ts";
import { workerShellStub } from "./workerShellStub.ts";
import { readSite, workerSiteData } from "./workerSiteData.ts";

// Runs in every worker before its own script, so that the process is set up when the script loads its modules.

const extras = JSON.parse(process.env.workerProcessExtras!) as ProcessContext & {
  appStatePath: string;
  endpoints: typeof endpoints;
  parentPid: number;
};
const { appStatePath, endpoints: ownEndpoints, parentPid, ...context } = extras;
Object.assign(processContext, context);
moveEndpoints(ownEndpoints);
Object.assign(workerAppState, JSON.parse(readFileSync(appStatePath, "utf8")) as AppState);
rmSync(appStatePath);
setProfileJunction(openProfileJunction());
moduleResolutionMain();
connectSiteRegistry(readSite);
const services: Record<string, unknown> = { desktopShell: workerShellStub, siteData: workerSiteData };
setServiceContainer({ services, get: (name: string) => services[name] } as unknown as ServiceContainer);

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
