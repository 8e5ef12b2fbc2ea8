import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { SiteStatus } from "../../../../shared/constants/siteStatuses.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { Site } from "../../../../shared/models/Site.ts";
import { processContext } from "../../../../shared/processContext.ts";
import { UserData } from "../../../platform/app/UserData.ts";
import type { Services } from "../../../start/Services.ts";
import { SiteQueue } from "../../../sites/registry/SiteQueue.ts";
import type { WpCliSpawnDescriptor } from "../../../sites/wordpress/WpCliService.ts";
import { CliSocketService } from "../CliSocketService.ts";
import { NodeProcessService } from "../NodeProcessService.ts";
import { NodePtyService } from "../NodePtyService.ts";

const ignore = () => undefined;
const quietLogger = { error: ignore, warn: ignore, info: ignore };

/**
 * The command-line socket of an application with three sites, in a home of its own. In place of WP-CLI it runs the
 * program that a client names.
 */
export class CliHost {
  readonly home = mkdtempSync(join(tmpdir(), "orvel-cli-"));
  readonly sites = ["Blog", "Shop", "Café"].map(
    (name, index) => new Site({ id: `site-${index}`, name, path: `~/${name}`, domain: `${index}.local`, services: {} }),
  );
  readonly statuses: Record<string, SiteStatus> = { "site-0": "running", "site-1": "halted", "site-2": "exporting" };
  /** Where sites answer to which no domain leads. */
  readonly detours: Record<string, string> = {};
  /** Services of all sites whose packages are not there. */
  readonly missingServices: { name: string; version: string; role: string }[] = [];
  /** The sites that were started or stopped, a list for each call. */
  readonly changes: string[][] = [];
  readonly usage: unknown[] = [];
  /** Replace it to see what a failure does. */
  change = async (ids: string[]): Promise<unknown> => this.changes.push(ids);
  /** Silent, since many commands here fail on purpose. */
  readonly orvelLogger = { child: () => quietLogger } as unknown as Logger;
  readonly service: CliSocketService;

  constructor() {
    const { orvelLogger } = this;
    const change = (...ids: string[]) => this.change(ids);
    const services = {
      analyticsV2: { trackEvent: (_event: string, properties: unknown) => void this.usage.push(properties) },
      orvelLogger,
      tempDir: this.home,
      userData: UserData,
      processService: new NodeProcessService({ orvelLogger }),
      ptyService: new NodePtyService({ orvelLogger }),
      siteQueue: new SiteQueue(),
      siteData: { getSites: () => Object.fromEntries(this.sites.map((site) => [site.id, site])) },
      vuzererorServices: { getMissingServices: () => this.missingServices },
      router: { getDetour: ({ id }: Site) => this.detours[id] },
      siteProcessManager: {
        getSiteStatus: ({ id }: Site) => this.statuses[id],
        getSiteStatuses: () => this.statuses,
        start: ({ id }: Site) => change(id),
        stop: ({ id }: Site) => change(id),
        startSites: (ids: string[]) => change(...ids),
        stopSites: (ids: string[]) => change(...ids),
      },
      wpCli: {
        buildSpawnDescriptor: (_site: Site, [command = "", ...args]: string[]): WpCliSpawnDescriptor => ({
          command,
          args,
          env: process.env as Record<string, string>,
          cwd: this.home,
        }),
      },
    };
    this.service = new CliSocketService(services as unknown as Services);
    processContext.shellPaths = { appPath: this.home, resourcesPath: this.home, userDataPath: this.userDataPath };
    processContext.homePath = this.home;
  }

  get userDataPath(): string {
    return join(this.home, "Orvel");
  }

  get connectionInfo(): { socketPath: string; token: string } {
    return UserData.get("cli-connection-info", { socketPath: "", token: "" });
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.service.onDestroy();
    rmSync(this.home, { recursive: true, force: true });
  }
}
