import { execFileSync } from "node:child_process";
import { arch, platform, release } from "node:os";
import { getOrvelChannel } from "../../../shared/helpers/buildChannel.ts";
import { isWindows32Bit } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";

function windowsEdition(logger: Logger): string | null {
  if (process.platform !== "win32") return null;
  try {
    const answer = execFileSync("wmic", ["os", "get", "Caption", "/value"], { encoding: "utf8", timeout: 5000 });
    return /Caption=(.*)/.exec(answer)?.[1]?.trim() ?? null;
  } catch (error) {
    logger.warn("Could not retrieve Windows edition.", { error: String(error) });
    return null;
  }
}

/** Returns the details about this machine that go into the log and usage analytics. */
export function describeDevice(logger: Logger): Record<string, unknown> {
  return {
    orvelVersion: processContext.orvelVersion,
    osPlatform: platform(),
    osRelease: release(),
    osArch: process.platform === "win32" && !isWindows32Bit() ? "x64" : arch(),
    windowsEdition: windowsEdition(logger),
    linuxEdition: (process.platform === "linux" && processContext.machineInfo?.os) || null,
    orvelChannel: getOrvelChannel(),
  };
}
