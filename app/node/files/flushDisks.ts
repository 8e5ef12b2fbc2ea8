import { execPromise } from "../commands/execPromise.ts";

/**
 * Done when the disks of these paths hold all that has been written to them, so that a power failure takes nothing away.
 * Windows has no way to ask for that.
 */
export async function flushDisks(paths: string[]): Promise<void> {
  if (process.platform === "win32") return;
  await execPromise("sync", process.platform === "linux" ? ["-f", ...paths] : []);
}
