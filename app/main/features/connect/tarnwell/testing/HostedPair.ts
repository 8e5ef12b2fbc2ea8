import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { vi } from "vitest";
import { type Outside, startStandIns } from "../../../../../../test/standIns/startStandIns.ts";
import type { ConnectDirection } from "../../../../../shared/constants/connect.ts";
import { moveEndpoints } from "../../../../../shared/constants/endpoints.ts";
import type { Site } from "../../../../../shared/models/Site.ts";
import { processContext } from "../../../../../shared/processContext.ts";
import type { ConnectManifest } from "../../../../../shared/types/ConnectManifest.ts";
import type { SiteBanner } from "../../../../../shared/types/SiteBanner.ts";
import type { TarnwellPushPullSiteArgs } from "../../../../../shared/types/TarnwellTransfer.ts";
import { TarnwellAPI } from "../../../../accounts/tarnwell/TarnwellAPI.ts";
import { ImportSiteService } from "../../../../sites/importers/ImportSiteService.ts";
import { SiteFixture } from "../../../../sites/siteProvisioner/testing/SiteFixture.ts";
import { SiteChanges } from "../../../../sites/undo/SiteChanges.ts";
import type { Services } from "../../../../start/Services.ts";
import { readFolder } from "../../testing/readFolder.ts";
import { ConnectManifestTarnwellService } from "../ConnectManifestTarnwellService.ts";

/** Local sites of somebody who is signed in to the stand-in of Tarnwell, and the site "Candle Works" there. */
export class HostedPair {
  readonly fixture = new SiteFixture();
  readonly services: Services;
  readonly outside: Outside<"olderHosting">;
  readonly banners: SiteBanner[] = [];
  readonly alerts: unknown[][] = [];
  readonly remotePath: string;
  readonly remoteDatabase: string;
  /** What a test has to say about WP-CLI. */
  wordPressVersion = "6.1.1";

  private constructor(outside: Outside<"olderHosting">) {
    this.outside = outside;
    const { fixture } = this;
    const { publicPath, databasePath } = outside.olderHosting.getPlace("sites/12");
    this.remotePath = publicPath;
    this.remoteDatabase = databasePath;
    processContext.machineInfo = { id: "machine" };
    this.signIn();
    fixture.messages.on("showSiteBanner", (_event, banner: SiteBanner) => this.banners.push(banner));
    fixture.messages.on("showAlert", (_event, ...alert: unknown[]) => this.alerts.push(alert));
    this.services = this.#createServices();
  }

  static async start(): Promise<HostedPair> {
    const outside = await startStandIns("olderHosting");
    moveEndpoints(outside.endpoints);
    const certificate = outside.environment.NODE_EXTRA_CA_CERTS!;
    vi.stubEnv("NODE_EXTRA_CA_CERTS", certificate);
    setDefaultCACertificates([...getCACertificates(), readFileSync(certificate, "utf8")]);
    return new HostedPair(outside);
  }

  signIn(): void {
    this.fixture.services.userData.set("tarnwell-api", this.outside.olderHosting.credentials);
  }

  /** As soon as a site shows that it is pushed or pulled. */
  signOutSoon(): void {
    this.fixture.messages.once("updateSiteStatus", () => this.services.tarnwellAPI.flushCredentials());
  }

  /** A running site with WordPress. */
  addSite(id: string): Site {
    const site = this.fixture.addSite(id, { mysql: { database: "local", user: "root", password: "root" } });
    this.writeLocal(site, {
      "wp-config.php": "<?php\n$table_prefix = 'wp_';\n",
      "wp-includes/version.php": "<?php",
      "wp-content/themes/own/style.css": "old",
    });
    this.writeDatabase(site, `Database of ${id}`);
    this.fixture.running.add(id);
    return site;
  }

  describeTransfer(site: Site, more: Partial<TarnwellPushPullSiteArgs> = {}): TarnwellPushPullSiteArgs {
    const localSite = site.toJSON();
    return { tarnwellSiteID: "12", environment: "production", localSite, includeSql: true, fullSync: true, ...more };
  }

  /** Finds out how the site and its counterpart differ. */
  async compare(
    site: Site,
    direction: ConnectDirection,
    more?: Partial<TarnwellPushPullSiteArgs>,
  ): Promise<Required<ConnectManifest>> {
    const comparison = { ...this.describeTransfer(site, more), direction, siteId: site.id };
    return await this.services.connectManifestTarnwell.compare(comparison);
  }

  writeLocal({ paths }: Site, files: Record<string, string>): void {
    this.#write(paths.webRoot, files);
  }

  writeRemote(files: Record<string, string>): void {
    this.#write(this.remotePath, files);
  }

  writeDatabase(site: Site, content: string): void {
    mkdirSync(join(getDatabaseFile(site), ".."), { recursive: true });
    writeFileSync(getDatabaseFile(site), content);
  }

  /** All files and links of the site's folder and the content of its database. */
  read(site: Site): Record<string, string> {
    return { ...readFolder(site.longPath), database: readFileSync(getDatabaseFile(site), "utf8") };
  }

  async close(): Promise<void> {
    vi.unstubAllEnvs();
    this.fixture.close();
    await this.outside[Symbol.asyncDispose]();
  }

  #write(folder: string, files: Record<string, string>): void {
    this.fixture.write(Object.fromEntries(Object.entries(files).map(([name, text]) => [join(folder, name), text])));
  }

  /** The application's own ones, apart from those that need a real database or PHP. */
  #createServices(): Services {
    const { fixture } = this;
    const values: Record<string, unknown> = {
      siteDatabase: {
        waitForDB: async () => true,
        getTablePrefix: async (_site: Site, all?: boolean) => (all ? ["wp_"] : "wp_"),
        runQuery: async () => "http://candleworks.tarnwell.example",
        dump: async (site: Site, file: string) => writeFileSync(file, readFileSync(getDatabaseFile(site))),
      },
      runSiteSQLCmd: async () => "",
      importSQLFile: async (site: Site, file: string) => this.writeDatabase(site, readFileSync(file, "utf8")),
      changeSiteDomain: { changeSiteDomainToHost: async () => {} },
      wpCli: { run: async () => this.wordPressVersion, coreUpdate: async () => {} },
    };
    const services = Object.create(
      fixture.services,
      Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { value, configurable: true }])),
    ) as Services;
    Object.defineProperty(services, "tarnwellAPI", { value: new TarnwellAPI(services, 5) });
    Object.defineProperty(services, "siteChanges", { value: new SiteChanges(services) });
    Object.defineProperty(services, "importSite", { value: new ImportSiteService(services) });
    Object.defineProperty(services, "connectManifestTarnwell", { value: new ConnectManifestTarnwellService(services) });
    return services;
  }
}

const getDatabaseFile = (site: Site) => join(site.paths.runData, "mysql", "data", "rows");
