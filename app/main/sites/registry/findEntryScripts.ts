import { join } from "node:path";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { processContext } from "../../../shared/processContext.ts";

/** The paths of the scripts that set a shell up, by the kind of shell that runs them. */
export interface EntryScripts {
  posix: string;
  batch: string;
}

/** Both are written each time when the site's shell is opened, and stay. */
export function findEntryScripts(siteId: string): EntryScripts {
  const folder = join(getSafePath(processContext.shellPaths!.userDataPath), "ssh-entry");
  return { posix: join(folder, `${siteId}.sh`), batch: join(folder, `${siteId}.bat`) };
}
