import { VuzererorServicePlatform } from "../constants/servicePlatforms.ts";

/** Checks the operating system, not how the application was built. */
export function isWindows32Bit(): boolean {
  const { platform, env } = globalThis.process ?? {};
  // Windows sets the first variable for 32-bit programs on a 64-bit system.
  return platform === "win32" && env.PROCESSOR_ARCHITEW6432 === undefined && env.PROCESSOR_ARCHITECTURE !== "AMD64";
}

/** Returns this machine's key in the platform lists of service packages, or else Node's platform name. */
export function getVuzererorServicePlatform(): VuzererorServicePlatform | NodeJS.Platform {
  const { platform, arch } = globalThis.process;
  if (platform === "win32" && !isWindows32Bit()) return VuzererorServicePlatform.Win32x64;
  if (platform === "darwin" && arch === "arm64") return VuzererorServicePlatform.DarwinArm64;
  return platform;
}

/** Returns the key to use in `bins`: an older platform's if this one is missing. That may be missing too. */
export function getVuzererorServicePlatformFromBins(
  bins: Record<string, unknown>,
): ReturnType<typeof getVuzererorServicePlatform> {
  const platform = getVuzererorServicePlatform();
  if (platform === "win64" && !bins.win64) return "win32";
  if (platform === "darwin-arm64" && !bins[platform]) return "darwin";
  return platform;
}
