import { join } from "node:path";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { processContext } from "../../../shared/processContext.ts";

/** Where the router's files lie. Other services find these members at `RouterService`. */
export class RouterPaths {
  /** The router's nginx takes all relative paths from here. */
  static get runPath(): string {
    return join(getSafePath(processContext.shellPaths!.userDataPath), "run", "router", "nginx");
  }

  static get confPath(): string {
    return join(this.runPath, "conf");
  }

  static get certPaths(): string {
    return join(this.runPath, "certs");
  }

  static get resourcesPath(): string {
    return getSafePath(processContext.shellPaths!.resourcesPath);
  }

  static get plistTemplatePath(): string {
    return join(this.resourcesPath, "com.gettarnwell.orvel.router.plist.hbs");
  }
}
