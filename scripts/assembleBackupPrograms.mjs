// Puts the programs that make backups where the application looks for them. Runs before every start, so it only compares
// file times.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { keepCopy } from "./replacePath.mjs";
import { projectPath } from "./servicePackages.mjs";

/** The Debian packages have the same names. */
const programs = ["restic", "rclone"];

const findOnSystem = (program) => join("/usr/bin", program);

/** Lists the Debian packages that this system lacks. */
export function listMissingBackupPrograms() {
  return programs.filter((program) => !existsSync(findOnSystem(program)));
}

export function assembleBackupPrograms() {
  const at = (program) => join(projectPath, "extraResources", "bin", program, process.platform, program);
  keepCopy(join(projectPath, "scripts", "restic.sh"), at("restic"));
  keepCopy(findOnSystem("rclone"), at("rclone"));
}
