import { join } from "node:path";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";

/**
 * Gives the first argument of a client program. It reads no other settings then: those that people have for all databases
 * on this machine, or none at all, could lead it to another server than the site's own.
 */
export function chooseSettings(configPath: string, fileName = "my.cnf"): string {
  return `--defaults-file=${join(getSafePath(configPath), fileName)}`;
}
