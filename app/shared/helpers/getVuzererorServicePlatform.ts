import { VuzererorServicePlatform } from "../constants/servicePlatforms.ts";

/** Goes by the system, not by how the application was built. */
export function isWindows32Bit(): boolean {
  const { platform, env } = globalThis.process ?? {};
  // Windows sets the first variable for 32-bit programs on a 64-bit system.
  return platform === "win32" && env.PROCESSOR_ARCHITEW6432 === undefined && env.PROCESSOR_ARCHITECTURE !== "AMD64";
}

/** The key of this machine in the maps of service packages. Other systems go by their own name. */
export function getVuzererorServicePlatform(): VuzererorServicePlatform | NodeJS.Platform {
  const { platform, arch } = globalThis.process;
  if (platform === "win32" && !isWindows32Bit()) return VuzererorServicePlatform.Win32x64;
  if (platform === "darwin" && arch === "arm64") return VuzererorServicePlatform.DarwinArm64;
  return platform;
}

/** The key to take from such a map: an older one also runs here. The map may still lack it. */
export function getVuzererorServicePlatformFromBins(
  bins: Record<string, unknown>,
): ReturnType<typeof getVuzererorServicePlatform> {
  const platform = getVuzererorServicePlatform();
  if (platform === "win64" && !bins.win64) return "win32";
  if (platform === "darwin-arm64" && !bins[platform]) return "darwin";
  return platform;
}
