// Copies the database tool into the application. This runs before every start, so it only reads small files.
import { cpSync, existsSync, statSync } from "node:fs";
import { join } from "node:path";
import { projectPath } from "./servicePackages.mjs";

const programPath = "/usr/share/adminer/adminer.php";

/** Lists the Debian package if this system lacks it. */
export function listMissingAdminer() {
  return existsSync(programPath) ? [] : ["adminer"];
}

export function assembleAdminer() {
  const folder = join(projectPath, "extraResources", "adminer");
  // The page that loads the program.
  cpSync(join(projectPath, "services", "adminer"), folder, { recursive: true });
  // PHP's server runs every `.php` file that somebody requests, so the program gets another extension.
  const copyPath = join(folder, "adminer.inc");
  const isUpToDate = () => existsSync(copyPath) && statSync(copyPath).mtimeMs === statSync(programPath).mtimeMs;
  if (listMissingAdminer().length > 0 || isUpToDate()) return;
  cpSync("/usr/share/common-licenses/Apache-2.0", join(folder, "LICENSE"));
  cpSync(programPath, copyPath, { preserveTimestamps: true });
}
