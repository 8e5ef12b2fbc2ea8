import { spawn } from "node:child_process";
import { realpathSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { getSafePath } from "../../../../shared/helpers/getSafePath.ts";
import { processContext } from "../../../../shared/processContext.ts";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { endProcesses } from "./endProcesses.ts";
import { findStrayProcesses } from "./findStrayProcesses.ts";
import { listProcesses } from "./listProcesses.ts";

const logger = orvelLogger.child({ thread: "main", class: "strayProcesses" });

let end: Promise<void> | undefined;

/**
 * Ends the servers that an earlier run has left behind, for example after a crash, and resolves when they are gone.
 * Until then, their databases still write to the sites' data. Only the first call does the work. Never rejects.
 */
export function waitForStrayProcesses(): Promise<void> {
  return (end ??= findAndEnd());
}

async function findAndEnd(): Promise<void> {
  try {
    const strays = findStrayProcesses(await listProcesses(), serviceFolders());
    if (strays.length === 0) return;
    logger.info("Ending processes of an earlier run.", { strays });
    const left = await endProcesses(strays);
    if (left.length > 0) logger.warn("Processes of an earlier run do not end.", { left });
  } catch (error) {
    logger.warn("Could not look for processes of an earlier run.", { error });
  }
}

/** Ends the servers of all sites. Some need a while, so a separate process does this after the application's end. */
export function endServicesAtQuit(): void {
  const script = fileURLToPath(new URL("endServices.ts", import.meta.url));
  spawn(process.execPath, [script, ...serviceFolders()], { detached: true, stdio: "ignore", windowsHide: true })
    .on("error", (error) => logger.error("Could not end the sites' servers.", { error }))
    .unref();
}

/** Returns the folders of service packages and site configurations, in all forms that command lines may contain. */
function serviceFolders(): string[] {
  const { userDataPath } = processContext.shellPaths!;
  const paths = new Set([userDataPath, realpathSync(userDataPath), getSafePath(userDataPath)]);
  return [...paths].flatMap((path) => [join(path, "vuzereror-services"), join(path, "run")]);
}
