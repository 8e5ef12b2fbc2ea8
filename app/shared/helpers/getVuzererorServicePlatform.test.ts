/*
 * Checks the platform key for simulated machines, and the older key used when a package lacks the
 * first one. Each case replaces the global `process`, which the functions read anew on every call.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  getVuzererorServicePlatform,
  getVuzererorServicePlatformFromBins,
  isWindows32Bit,
} from "./getVuzererorServicePlatform.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

// In the last case, the empty `PROCESSOR_ARCHITEW6432` still means 64-bit Windows, because only an
// undefined one counts as absent. Without an `olderKey`, a case expects its own key both times.
test.each([
  { platform: "linux", env: {}, key: "linux" },
  { platform: "freebsd", env: {}, key: "freebsd" },
  { platform: "darwin", arch: "x64", env: {}, key: "darwin" },
  { platform: "darwin", arch: "arm64", env: {}, key: "darwin-arm64", olderKey: "darwin" },
  { platform: "win32", env: { PROCESSOR_ARCHITECTURE: "x86" }, key: "win32" },
  { platform: "win32", env: { PROCESSOR_ARCHITECTURE: "AMD64" }, key: "win64", olderKey: "win32" },
  {
    platform: "win32",
    env: { PROCESSOR_ARCHITECTURE: "x86", PROCESSOR_ARCHITEW6432: "" },
    key: "win64",
    olderKey: "win32",
  },
])("%j", ({ key, olderKey = key, ...description }) => {
  vi.stubGlobal("process", description);
  expect(isWindows32Bit()).toBe(key === "win32");
  expect(getVuzererorServicePlatform()).toBe(key);
  expect(getVuzererorServicePlatformFromBins({ [key]: "package", [olderKey]: "package" })).toBe(key);
  expect(getVuzererorServicePlatformFromBins({ [olderKey]: "package" })).toBe(olderKey);
});
