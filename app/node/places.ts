import { readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { getSettingsFolder } from "../shared/helpers/getSettingsFolder.ts";
import type { ShellPaths } from "../shared/processContext.ts";

export interface Manifest {
  name: string;
  productName: string;
  version: string;
  env?: { name?: string };
  [member: string]: unknown;
}

const appPath = fileURLToPath(new URL("..", import.meta.url)).replace(/[\\/]$/, "");

export const manifest = JSON.parse(readFileSync(join(appPath, "package.json"), "utf8")) as Manifest;

function userDataPath(): string {
  // Automated tests of the user interface use their own folder.
  const automated = process.env.NODE_ENV === "test" && process.env.UI_AUTOMATION_USER_DATA_DIR;
  return automated || join(getSettingsFolder(), manifest.productName);
}

export const shellPaths: ShellPaths = {
  appPath,
  resourcesPath: join(appPath, "..", "extraResources"),
  userDataPath: userDataPath(),
};

export const iconPath = join(shellPaths.resourcesPath, "buildResources", "icon.ico");

/** Builds that ship always run in production mode. For other builds, `NODE_ENV` can set another mode. */
export function normaliseNodeEnvironment(environment = process.env, buildMode = manifest.env?.name): void {
  if (buildMode === "production") environment.NODE_ENV = "production";
  else if (!environment.NODE_ENV && buildMode) environment.NODE_ENV = buildMode;
}
