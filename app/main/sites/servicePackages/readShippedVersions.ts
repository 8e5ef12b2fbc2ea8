import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { valid } from "semver";
import type { ProcessContext } from "../../../shared/processContext.ts";
import { compareVersionWithBuild } from "../../../node/compareVersions.ts";

/** Of each service whose package ships with the application, the newest version. New sites prefer these. */
export function readShippedVersions(resourcesPath: string): ProcessContext["preferredVersions"] {
  const folder = join(resourcesPath, "vuzereror-services");
  const shipped: ProcessContext["preferredVersions"] = {};
  for (const packageName of existsSync(folder) ? readdirSync(folder) : []) {
    const [, name = "", version = ""] = /^([^-]+)-(.+)$/.exec(packageName) ?? [];
    const binVersion = valid(version);
    if (!binVersion) continue;
    const other = shipped[name];
    if (!other || compareVersionWithBuild(version, other.version) > 0) shipped[name] = { binVersion, version };
  }
  return shipped;
}
