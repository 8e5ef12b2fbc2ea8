import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { vi } from "vitest";
import { issueStoredTokens } from "../../../../../../test/support/issueStoredTokens.ts";
import { type Outside, startStandIns } from "../../../../../../test/standIns/startStandIns.ts";
import { moveEndpoints } from "../../../../../shared/constants/endpoints.ts";
import type { Site } from "../../../../../shared/models/Site.ts";
import type { SiteBanner } from "../../../../../shared/types/SiteBanner.ts";
import { SiteChanges } from "../../../../sites/undo/SiteChanges.ts";
import { SiteFixture } from "../../../../sites/siteProvisioner/testing/SiteFixture.ts";
import type { InstallArgs } from "../findInstall.ts";

const installName = "harbourbakery";

/** A site of somebody who is signed in to the stand-in of the hosting platform, and an environment there. */
export class ConnectedSite {
  readonly fixture = new SiteFixture();
  readonly outside: Outside<"hosting" | "identity" | "transferExclusions">;
  readonly site: Site;
  readonly banners: SiteBanner[] = [];
  readonly labels: string[] = [];
  readonly connectArgs: InstallArgs;
  readonly remotePath: string;
  readonly databasePath: string;

  private constructor(outside: ConnectedSite["outside"]) {
    this.outside = outside;
    const { gateway, content } = outside.hosting;
    this.remotePath = gateway.getPublicPath(installName);
    this.databasePath = gateway.getDatabasePath(installName);
    const { fixture } = this;
    // The container's own one would ask the real processes of the site.
    Object.defineProperty(fixture.services, "siteChanges", { value: new SiteChanges(fixture.services) });
    this.site = fixture.addSite("shop");
    fixture.write({ [join(this.site.paths.webRoot, "wp-config.php")]: "<?php\n$table_prefix = 'wp_';\n" });
    fixture.running.add("shop");
    const install = content.installs.find(({ name }) => name === installName)!;
    this.connectArgs = {
      localSiteId: "shop",
      veltraneInstallName: installName,
      veltraneInstallId: install.id,
      veltranePrimaryDomain: install.primary_domain,
      environment: install.environment,
      includeSql: false,
    };
    fixture.services.userData.set("velOAuth", issueStoredTokens(outside.identity));
    fixture.messages.on("showSiteBanner", (_event, banner: SiteBanner) => this.banners.push(banner));
    fixture.messages.on("updateSiteMessage", (_event, _id, message: { label: string } | null) => {
      if (message && message.label !== this.labels.at(-1)) this.labels.push(message.label);
    });
  }

  static async start(): Promise<ConnectedSite> {
    const outside = await startStandIns("hosting", "identity", "transferExclusions");
    moveEndpoints(outside.endpoints);
    return new ConnectedSite(outside);
  }

  /** Gives the site a database that is only a dump. */
  useDump(dump: string): void {
    const { siteDatabase } = this.fixture.services;
    vi.spyOn(siteDatabase, "dump").mockImplementation(async (_site, file = "") => {
      this.fixture.write({ [file]: dump });
      return file;
    });
    // It has addresses of each form, and no longer ones.
    vi.spyOn(siteDatabase, "runQuery").mockResolvedValue([...Array<string>(8).fill("1"), "0"].join("\t"));
  }

  readRemote(...names: string[]): string {
    return readFileSync(join(this.remotePath, ...names), "utf8");
  }

  writeRemote(name: string, content: string): void {
    writeFileSync(join(this.remotePath, name), content);
  }

  async close(): Promise<void> {
    vi.restoreAllMocks();
    this.fixture.close();
    await this.outside[Symbol.asyncDispose]();
  }
}
