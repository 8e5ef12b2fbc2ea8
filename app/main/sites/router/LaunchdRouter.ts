import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { release } from "node:os";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type Handlebars from "handlebars";
import type { Logger } from "../../../shared/logging.ts";
import { sudo } from "../../../node/elevation/sudo.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { RouterPaths } from "./RouterPaths.ts";

const require = createRequire(import.meta.url);
const loadedSites = "router-launchd-loaded-sites";
/** The kernel of macOS 10.14. */
const firstFreeKernel = 18;

/** Not a file, which other programs of the user could change before root runs it. `$1` is the daemon's, `$2` goes into it. */
const startScript = [
  '{ [ ! -e "$1" ] || launchctl unload "$1"; }',
  // The system takes a description only from a file that nobody else can change.
  "umask 022",
  `printf '%s\\n' "$2" >"$1"`,
  'launchctl load "$1"',
].join(" && ");

/** Up to macOS 10.13 only administrators may have the web's ports, so there the system itself runs the router. */
export class LaunchdRouter {
  readonly #services: Pick<SitesFloor, "siteData" | "userData">;
  readonly #logger: Logger;
  readonly #daemonPath: string;

  constructor(
    services: Pick<SitesFloor, "siteData" | "userData">,
    logger: Logger,
    daemonPath = "/Library/LaunchDaemons/com.gettarnwell.orvel.router.plist",
  ) {
    this.#services = services;
    this.#logger = logger;
    this.#daemonPath = daemonPath;
  }

  get useLaunchd(): boolean {
    return process.platform === "darwin" && Number.parseInt(release(), 10) < firstFreeKernel;
  }

  /** Whether a daemon is there, perhaps from before an upgrade of the system. */
  get hasDaemon(): boolean {
    return existsSync(this.#daemonPath);
  }

  getSiteHTTPPortsByDomain(): Record<string, number> {
    const sites = Object.values(this.#services.siteData.getSites());
    return Object.fromEntries(
      sites.flatMap(({ domain, frontendPort }) => (frontendPort ? [[domain, frontendPort]] : [])),
    );
  }

  doesLaunchdDaemonNeedsReload(): boolean {
    const loaded = this.#services.userData.get(loadedSites, {});
    return !isDeepStrictEqual(loaded, this.getSiteHTTPPortsByDomain());
  }

  async generateRouterLaunchdPlist(nginxPath: string): Promise<string> {
    const { compile } = require("handlebars/dist/handlebars.js") as typeof Handlebars;
    const render = compile(await readFile(RouterPaths.plistTemplatePath, "utf8"));
    const log = (name: string) => join(RouterPaths.runPath, "..", `launchd-${name}.log`);
    return render({
      paths: {
        nginx: nginxPath,
        conf: join(RouterPaths.confPath, "nginx.conf"),
        run: RouterPaths.runPath,
        stdoutLog: log("stdout"),
        stderrLog: log("stderr"),
      },
    });
  }

  /** Each restart asks for a password, so there is none without a reason. */
  async restartLaunchdDaemon(nginxPath: string): Promise<void> {
    if (!this.doesLaunchdDaemonNeedsReload()) {
      this.#logger.info("The router's daemon knows all sites already.");
      return;
    }
    const sites = this.getSiteHTTPPortsByDomain();
    await this.#run(startScript, await this.generateRouterLaunchdPlist(nginxPath));
    this.#services.userData.set(loadedSites, sites);
  }

  async unloadLaunchdDaemon(): Promise<void> {
    await this.#run('launchctl unload "$1" && rm "$1"');
    this.#services.userData.remove(loadedSites);
  }

  async #run(script: string, ...args: string[]): Promise<void> {
    const { stderr } = await sudo("/bin/sh", ["-c", script, "sh", this.#daemonPath, ...args]);
    if (stderr) throw new Error("The router's daemon could not be changed.", { cause: stderr });
  }
}
