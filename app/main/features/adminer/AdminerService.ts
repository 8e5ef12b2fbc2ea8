import { randomInt } from "node:crypto";
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { getPreferredVersions } from "../../../shared/constants/preferredVersions.ts";
import { SiteServiceRole, SiteServiceType } from "../../../shared/constants/siteRecords.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { Site } from "../../../shared/models/Site.ts";
import { isOwnServer } from "../../../node/isOwnClient.ts";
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
  | "vuzererorServices"
>;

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
      const isThere = latest?.childProcess && isOwnServer(latest.port);
      // Read the site here: it may just have started, with another port for its database.
      const { port, folder } = isThere ? latest : await this.#startServer(findSite(siteData, id));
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
    const folder = await createFolder(site);
    const server = new AdminerProcess(describeAdminerServer({ ...services, site, port, folder, token }), port, folder);
    try {
      siteProcessManager.attachProcess(site, server);
      await server.whenAnswering();
    } catch (error) {
      await server.stop();
      throw error;
    }
    this.#servers.set(site.id, server);
    return server;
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

/** Not where other users could prepare it. If the application was killed, the last one is still there. */
async function createFolder({ paths }: Site): Promise<string> {
  const folder = getSafePath(join(paths.runData, "adminer"));
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return folder;
}
