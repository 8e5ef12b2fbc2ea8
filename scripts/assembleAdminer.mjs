// Copies the database tool into the application. This runs before every start, so it only reads small files.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { keepCopies, keepCopy } from "./replacePath.mjs";
import { projectPath } from "./servicePackages.mjs";

const programPath = "/usr/share/adminer/adminer.php";

/** Lists the Debian package if this system lacks it. */
export function listMissingAdminer() {
  return existsSync(programPath) ? [] : ["adminer"];
}

export function assembleAdminer() {
  const folder = join(projectPath, "extraResources", "adminer");
  // The page that loads the program.
  keepCopies(join(projectPath, "services", "adminer"), folder);
  // PHP's server runs every `.php` file that somebody requests, so the program gets another extension.
  keepCopy(programPath, join(folder, "adminer.inc"));
  keepCopy("/usr/share/common-licenses/Apache-2.0", join(folder, "LICENSE"));
}
