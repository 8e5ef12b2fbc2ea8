import { getSafePath } from "../shared/helpers/getSafePath.ts";
import { joinPaths } from "../shared/helpers/joinPaths.ts";
import { processContext } from "../shared/processContext.ts";

/** A file or folder that ships with the application, by its place among them. */
export function findResource(...names: string[]): string {
  return joinPaths(getSafePath(processContext.shellPaths!.resourcesPath), ...names);
}
