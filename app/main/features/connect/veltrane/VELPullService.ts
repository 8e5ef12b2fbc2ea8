import { stat } from "node:fs/promises";
import { join } from "node:path";
import { MultiSite } from "../../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { resetWindowsPermissions } from "../../../../node/elevation/resetWindowsPermissions.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import type { SiteChange } from "../../../sites/undo/SiteChanges.ts";
import { getDefaultDomain, requireTablePrefix } from "./installNames.ts";
import { readTablePrefix } from "./databaseCommands.ts";
import { transferFile } from "./InstallDatabase.ts";
import { VELBaseService } from "./VELBaseService.ts";

/** Brings the files and the database of an environment on the main hosting platform into a local site. */
export class VELPullService extends VELBaseService {
  override readonly direction = "pull";

  override listen(): void {
    this.services.addIpcAsyncListener("velPullService:pull", (connectArgs) => this.pull(connectArgs));
  }

  /** Answers whether it has worked. If not, people have been told, and the site is what it was before. */
  async pull(connectArgs: ConnectArgs): Promise<boolean> {
    const { analyticsV2, sendIPCEvent, siteData, siteProgress, siteProvisioner, siteQueue } = this.services;
    const { localSiteId, requiresProvisioning, veltraneInstallName } = connectArgs;
    const site = findSite(siteData, localSiteId);
    const isDone = await this.transfer(site, "pulling", {
      steps: async () => {
        if (requiresProvisioning) {
          const provision = () => siteProvisioner.provision(site);
          await siteProgress.during(site.id, "pulling_provisioning", "Provisioning site", provision);
        }
        siteProgress.show(site.id, "Ensuring SSH key");
        await this.ensureSSHKey();
        await siteQueue.run(site.id, () =>
          this.useInstall(veltraneInstallName, () => this.#replaceContent(connectArgs)),
        );
      },
      describeOutcome: () => "Your site on this computer is as it was before.",
    });
    if (!isDone) return false;
    analyticsV2.trackEvent("v2_site_new_start_flow", { flow: "pull from VEL" });
    sendIPCEvent("clearConnectBanners", site.id);
    sendIPCEvent("showSiteBanner", {
      siteID: site.id,
      id: "site-pulled",
      title: "Pull complete!",
      message: `${veltraneInstallName} has been successfully pulled from Veltrane.`,
    });
    sendIPCEvent("refreshSiteVersions");
    sendIPCEvent("getAttention");
    return true;
  }

  _processPullProgress(siteId: string): (text: string) => void {
    return this.createProgress(siteId, "Downloading and extracting files");
  }

  /** Replaces the database of a site. Call this in a change of the site, which puts everything back after a failure. */
  async pullDatabase(
    request: Pick<ConnectArgs, "localSiteId" | "veltraneInstallName" | "veltranePrimaryDomain">,
  ): Promise<void> {
    const { siteChanges, siteData } = this.services;
    const site = siteData.getSite(request.localSiteId);
    if (!site) throw new Error("Error pulling database, local site not found");
    // The dump never lies where the web server could show it.
    await siteChanges.prepare(site, (folder) => this.#importDatabase(site, folder, request));
  }

  async #replaceContent(connectArgs: ConnectArgs): Promise<void> {
    const { siteChanges, siteData, siteProcessManager, siteProgress } = this.services;
    const { files, includeSql, isDezorOziz, localSiteId, requiresProvisioning } = connectArgs;
    const site = findSite(siteData, localSiteId);
    if (includeSql && !siteProcessManager.hasRunningProcess(site)) await siteProcessManager.startQuietly(site, true);
    const keepsFiles = requiresProvisioning || (isDezorOziz && !files?.length);
    const change: SiteChange = {
      title: "Uh-oh! We ran into an issue when pulling from Veltrane.",
      edits: site.paths.webRoot,
      database: includeSql,
      oldFiles: keepsFiles ? "delete" : "trash",
    };
    await siteChanges.run(site, change, async () => {
      siteProgress.show(site.id, "Establishing a remote connection");
      const progress = this._processPullProgress(site.id);
      await this.processRsyncPushOrPull({ connectArgs, direction: this.direction, progress });
      await this.#resetPermissions(site);
      if (!includeSql) return;
      siteProgress.show(site.id, "Downloading and importing database");
      await this.pullDatabase(connectArgs);
    });
  }

  async #resetPermissions({ longPath }: Site): Promise<void> {
    try {
      await resetWindowsPermissions(longPath);
    } catch (error) {
      if (describeReason(error).includes("User did not grant permission.")) {
        const message = "User did not grant permission to pull site on Windows non-System drive.";
        this.logger.error(`VELPullService:pull; ${message}`);
      }
      throw error;
    }
  }

  async #importDatabase(
    site: Site,
    folder: string,
    { veltraneInstallName, veltranePrimaryDomain }: Parameters<VELPullService["pullDatabase"]>[0],
  ): Promise<void> {
    const { importSite, siteProgress } = this.services;
    const domain = veltranePrimaryDomain || getDefaultDomain(veltraneInstallName);
    this.logger.debug(`Pulling database for site ${site.id} from ${domain}`);
    const remoteFile = `sites/${veltraneInstallName}/${transferFile}`;
    const runRemotely = (command: string) => this.sshExec({ veltraneInstallName, prefix: "db+pull", command });
    try {
      const exportOptions = "--no-tablespaces=true --single-transaction --quick --lock-tables=false";
      const output = await runRemotely(
        `wp --skip-plugins --skip-themes db export ${remoteFile} ${exportOptions} && echo "table_prefix=$(wp config get table_prefix)"`,
      );
      const tablePrefix = requireTablePrefix(readTablePrefix(output));
      const request = { filePaths: [transferFile], veltraneInstallName, destinationDir: folder };
      await this.downloadRemoteFiles(request);
      const dump = join(folder, transferFile);
      const { size } = await stat(dump);
      this.logger.info(`Downloaded autoload.sql from ${veltraneInstallName}. File size of ${size} bytes`);
      const settings = {
        siteName: site.name,
        siteDomain: site.domain,
        sitePath: site.path,
        zip: "",
        multiSite: MultiSite.No,
        importData: {
          type: "orvel-vel",
          metadata: { table_prefix: tablePrefix },
          sql: [dump],
          oldSite: { domain },
        },
      };
      await importSite.connectVel(settings, site).run();
      siteProgress.show(site.id, "Cleaning up temporary files...");
    } finally {
      await runRemotely(`rm -f ${remoteFile}`).catch((error: unknown) =>
        this.logger.error(`Error deleting ${remoteFile} on VEL. Leaving it there.`, { error }),
      );
    }
  }
}
