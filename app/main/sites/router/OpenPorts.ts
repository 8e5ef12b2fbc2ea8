import { mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { RouterPaths } from "./RouterPaths.ts";

type Collaborators = Pick<SitesFloor, "desktopShell" | "siteData">;

/** Seen from where the router's nginx runs. */
export const openPortsFolder = "open-ports";

/**
 * Tells the router's nginx which sites run. It looks for a file with the number of the site's port before it sends
 * anybody there, since every user of this machine can take the port of a halted site.
 */
export class OpenPorts {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** By the sites' ids. */
  readonly #ports = new Map<string, number>();

  constructor(services: Collaborators, logger: Logger) {
    this.#services = services;
    this.#logger = logger;
  }

  listen(): void {
    const { messages } = this.#services.desktopShell;
    messages.on("updateSiteStatus", (_event, siteId: string, status: SiteStatus) => {
      if (status === "running") this.#set(siteId, true);
      else if (status === "halted" || status === "stalled") this.#set(siteId, false);
    });
    // Larger operations start and stop sites without a new status.
    messages.on("siteStarted", (_event, { id }: Pick<SiteJSON, "id">) => this.#set(id, true));
    // Its servers still run, so nobody else can have the port yet.
    messages.on("siteStopped:before", (_event, { id }: Pick<SiteJSON, "id">) => this.#set(id, false));
  }

  /** Also clears away what an earlier run has left. */
  write(): void {
    const folder = join(RouterPaths.runPath, openPortsFolder);
    mkdirSync(folder, { recursive: true });
    const missing = new Set([...this.#ports.values()].map(String));
    for (const name of readdirSync(folder)) {
      if (!missing.delete(name)) rmSync(join(folder, name));
    }
    for (const name of missing) writeFileSync(join(folder, name), "");
  }

  #set(siteId: string, isRunning: boolean): void {
    try {
      const port = isRunning && this.#services.siteData.getSite(siteId)?.frontendPort;
      if (port) this.#ports.set(siteId, port);
      else this.#ports.delete(siteId);
      this.write();
    } catch (error) {
      // It would reach whoever starts or stops the site.
      this.#logger.error("The router does not know whether a site runs.", { siteId, error });
    }
  }
}
