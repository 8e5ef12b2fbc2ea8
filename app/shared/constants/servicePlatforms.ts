/** The platforms for which packages of services exist. */
export const VuzererorServicePlatform = {
  DarwinArm64: "darwin-arm64",
  Darwin: "darwin",
  Win32: "win32",
  Win32x64: "win64",
  Linux: "linux",
} as const;
export type VuzererorServicePlatform = (typeof VuzererorServicePlatform)[keyof typeof VuzererorServicePlatform];
