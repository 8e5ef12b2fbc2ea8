import { readdirSync } from "node:fs";
import { join } from "node:path";
import { compare, valid } from "semver";
import { processContext } from "../../../shared/processContext.ts";

/** The version of the newest Mailpit among the service packages on this machine. */
export function findNewestMailpit(): string | undefined {
  const { userDataPath, resourcesPath } = processContext.shellPaths!;
  return [userDataPath, resourcesPath]
    .flatMap((folder) => listFolder(join(folder, "vuzereror-services")))
    .flatMap((name) => valid(/^mailpit-([^+]+)/.exec(name)?.[1]) ?? [])
    .toSorted(compare)
    .at(-1);
}

/** A folder that can't be listed offers nothing. */
function listFolder(path: string): string[] {
  try {
    return readdirSync(path);
  } catch {
    return [];
  }
}
