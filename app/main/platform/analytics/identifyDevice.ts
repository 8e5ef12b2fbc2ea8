import { existsSync, readFileSync } from "node:fs";
import { cpus, totalmem } from "node:os";
import { join } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import { UserData } from "../app/UserData.ts";
import { describeDevice } from "./describeDevice.ts";
import { analyticsV2 } from "./analyticsV2.ts";

/** Describes this machine in the log and, if the user has agreed, in usage analytics. */
export function identifyDevice(logger: Logger): void {
  try {
    const description = describeDevice(logger);
    const traits = {
      connectedToTarnwell: existsSync(UserData.getPath("tarnwell-api")),
      osTotalmem: totalmem(),
      ...describeProcessors(logger),
      ...description,
      ...processContext.userInfo,
      ...findClassicUser(),
    };
    analyticsV2.identifyUser({ traits });
    logger.warn("ready", description);
  } catch (error) {
    logger.error("Unable to identity device for analytics.", { error });
  }
}

function describeProcessors(logger: Logger): { osCpuThreads?: number; osCpuModel?: string } {
  try {
    const processors = cpus();
    return { osCpuThreads: processors.length, osCpuModel: processors[0]?.model };
  } catch (error) {
    logger.error(error instanceof Error ? error.message : String(error));
    return {};
  }
}

/** Returns the user's id from the classic edition of the application, if that was used on this machine. */
function findClassicUser(): { classicUserId?: unknown } {
  try {
    const folder = processContext.shellPaths!.userDataPath.replace(/Orvel$/, "Orvel by Tarnwell");
    const { id } = JSON.parse(readFileSync(join(folder, "machine-info.json"), "utf8")) as { id?: unknown };
    return id ? { classicUserId: id } : {};
  } catch {
    return {};
  }
}
