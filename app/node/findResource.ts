import { getSafePath } from "../shared/helpers/getSafePath.ts";
import { joinPaths } from "../shared/helpers/joinPaths.ts";
import { processContext } from "../shared/processContext.ts";

/** Returns the path of a file or folder that ships with the application. */
export function findResource(...names: string[]): string {
  return joinPaths(getSafePath(processContext.shellPaths!.resourcesPath), ...names);
}
