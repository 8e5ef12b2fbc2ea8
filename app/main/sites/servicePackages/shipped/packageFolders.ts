import { existsSync } from "node:fs";
import { join } from "node:path";

// What the folder of a service package tells: its name, as in `php-8.2.29+1`, and whether it holds programs.

export function getServiceNameFromDir(folderName: string): string {
  return folderName.includes("-") ? folderName.split("-")[0]! : "";
}

export function getVersionFromDir(folderName: string): string {
  return folderName.split("-")[1] ?? "";
}

export function hasPlatformBinaryDir(packagePath: string, platform: string): boolean {
  return existsSync(join(packagePath, "bin", platform));
}
