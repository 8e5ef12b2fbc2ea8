import { randomInt } from "node:crypto";
import { lstatSync } from "node:fs";
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { getPreferredVersions } from "../../../shared/constants/preferredVersions.ts";
import { SiteServiceRole, SiteServiceType } from "../../../shared/constants/siteRecords.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { Site } from "../../../shared/models/Site.ts";
import { issueOneTimeKey } from "../../../node/issueOneTimeKey.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import type { VuzererorService } from "../../sites/servicePackages/VuzererorService.ts";
import { AdminerProcess } from "./AdminerProcess.ts";
import { describeAdminerServer, type PhpService } from "./describeAdminerServer.ts";

type Collaborators = Pick<
  SitesFloor,
  | "browserManager"
  | "desktopShell"
  | "errorHandler"
  | "ports"
  | "siteData"
  | "siteProcessManager"
  | "siteQueue"
  | "tempDir"
  | "vuzererorServices"
>;

const startTimeoutMs = 10_000;

/** Opens the database of a running site in the browser. */
export class AdminerService {
  readonly #services: Collaborators;
  /** The latest server of each site, by the sites' ids. */
  readonly #servers = new Map<string, AdminerProcess>();

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    this.#services.desktopShell.messages.on("adminer:open", (_event, site: Pick<Site, "id">) => {
      this.open(site).catch((error: unknown) => {
        const { errorHandler, siteProcessManager } = this.#services;
        const isRunning = siteProcessManager.hasRunningProcess(site);
        const text = isRunning ? undefined : "Site is not running. Please start it first.";
        errorHandler.tell({ title: "Uh-oh! Unable to open the database.", text, error });
      });
    });
  }

  /** The site has to run. The first call starts a server for the tool, which stops with the site. */
  async open({ id }: Pick<Site, "id">): Promise<void> {
    const { browserManager, siteData, siteQueue } = this.#services;
    const address = await siteQueue.run(id, async () => {
      const latest = this.#servers.get(id);
      // Read the site here: it may just have started, with another port for its database.
      const { port, folder } = latest?.childProcess ? latest : await this.#startServer(findSite(siteData, id));
      const key = await issueOneTimeKey(join(folder, "keys"));
      return `http://127.0.0.1:${port}/?username=root&db=local&key=${key}`;
    });
    await browserManager.openInBrowser(address);
  }

  async #startServer(site: Site): Promise<AdminerProcess> {
    const { ports, siteProcessManager } = this.#services;
    const services = this.#findServices(site);
    // A server that has crashed may be about to restart by itself.
    await this.#servers.get(site.id)?.stop();
    const port = await ports.getAvailablePort();
    const token = randomInt(1_000_001);
    const folder = await this.#createFolder(`orvel-adminer-${site.id}-`, token);
    const server = new AdminerProcess(describeAdminerServer({ ...services, site, port, folder, token }), port, folder);
    try {
      siteProcessManager.attachProcess(site, server);
      await whenAnswering(server);
    } catch (error) {
      await server.stop();
      throw error;
    }
    this.#servers.set(site.id, server);
    return server;
  }

  async #createFolder(prefix: string, token: number): Promise<string> {
    const { tempDir } = this.#services;
    // If the application was killed, its folder is still there.
    const leftovers = (await readdir(tempDir)).filter((name) => name.startsWith(prefix) && isOwn(join(tempDir, name)));
    await Promise.allSettled(leftovers.map((name) => rm(join(tempDir, name), { recursive: true })));
    const folder = getSafePath(join(tempDir, `${prefix}${token}`));
    // Fails when the folder exists, since it may belong to somebody else.
    await mkdir(folder, { mode: 0o700 });
    return folder;
  }

  /** The tool runs on the PHP that new sites get, since the site's own may be too old for it. */
  #findServices(site: Site): { php: PhpService; database: VuzererorService } {
    const { vuzererorServices } = this.#services;
    const { binVersion: version } = getPreferredVersions().php;
    const phpOnly = new Site({ services: { php: { version, type: SiteServiceType.VUZEREROR } } });
    const php = vuzererorServices.getSiteService(phpOnly, "php") as PhpService | null;
    const database = vuzererorServices.getSiteServiceByRole(site, SiteServiceRole.DATABASE);
    if (!php) throw new Error(`PHP ${version} is missing.`);
    if (!database) throw new Error(`The site "${site.name}" has no database.`);
    return { php, database };
  }
}

/** While a folder of another user is being deleted, they could put a link to any other folder into it. */
function isOwn(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.uid === (process.getuid?.() ?? 0);
}

/** If the browser opened too early, it would show an error and stay there. */
async function whenAnswering(server: AdminerProcess): Promise<void> {
  const signal = AbortSignal.timeout(startTimeoutMs);
  while (!(await fetch(`http://127.0.0.1:${server.port}/`, { signal }).catch(() => null))) {
    if (server.errored || signal.aborted) throw new Error("The server of the database tool does not start.");
    await delay(20);
  }
}
