import { stat } from "node:fs/promises";
import { join } from "node:path";
import { MultiSite } from "../../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { createShortId } from "../../../../node/createShortId.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { resetWindowsPermissions } from "../../../../node/elevation/resetWindowsPermissions.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { UnfinishedWork } from "../../../sites/registry/UnfinishedWork.ts";
import type { SiteChange } from "../../../sites/undo/SiteChanges.ts";
import { hasNoFiles } from "../requireContent.ts";
import type { SiteTransfer } from "../SiteTransfer.ts";
import { createDatabaseCommand, getTransferFile } from "./databaseCommands.ts";
import type { InstallArgs } from "./findInstall.ts";
import { databaseExported } from "./InstallDatabase.ts";
import type { ConnectServices } from "./VELBaseService.ts";
import { VELTransferService } from "./VELTransferService.ts";

/** A dump on an environment, by its path below the public folder. */
interface RemoteDump {
  installName: string;
  file: string;
}

/** Brings the files and the database of an environment on Veltrane into a local site. */
export class VELPullService extends VELTransferService {
  override readonly direction = "pull";
  /** What may still be there, by the ids of the sites. */
  readonly #unfinished: UnfinishedWork<RemoteDump>;

  constructor(services: ConnectServices) {
    super(services);
    this.#unfinished = new UnfinishedWork(services, "unfinished-pulls");
  }

  override listen(): void {
    this.services.addIpcAsyncListener("velPullService:pull", (connectArgs) => this.pull(connectArgs));
  }

  /** Answers whether it has worked. If not, people have been told, also whether the site is what it was before. */
  async pull(connectArgs: ConnectArgs): Promise<boolean> {
    return await this.transfer(connectArgs, { status: "pulling" }, async (transfer, install) => {
      await this.takeTurn(transfer, install, () => this.#replaceContent(transfer, install));
      const message = `${install.veltraneInstallName} has been successfully pulled from Veltrane.`;
      const isPart = install.isNetwork && install.includeSql;
      return isPart ? `${message} It is a network there, and only its main site has been pulled.` : message;
    });
  }

  _processPullProgress(siteId: string): (text: string) => void {
    return this.createProgress(siteId, "Downloading and extracting files");
  }

  /** Replaces the database of a site. Call this in a change of the site, which puts everything back after a failure. */
  async pullDatabase(
    request: Pick<InstallArgs, "localSiteId" | "veltraneInstallName" | "veltranePrimaryDomain">,
  ): Promise<void> {
    const { importSite, siteChanges, siteData, siteProgress } = this.services;
    const { localSiteId, veltraneInstallName: installName, veltranePrimaryDomain: domain } = request;
    const site = siteData.getSite(localSiteId);
    if (!site) throw new Error("Error pulling database, local site not found");
    this.logger.debug(`Pulling database for site ${site.id} from ${domain}`);
    // The dump never lies where the web server could show it.
    await siteChanges.prepare(site, async (folder) => {
      const id = createShortId();
      const dump: RemoteDump = { installName, file: getTransferFile(id) };
      const tablePrefix = await this.#unfinished.during(site.id, dump, () => this.#fetchDump(dump, id, folder));
      const settings = {
        siteName: site.name,
        siteDomain: site.domain,
        sitePath: site.path,
        zip: "",
        multiSite: MultiSite.No,
        importData: {
          type: "orvel-vel",
          metadata: { table_prefix: tablePrefix },
          sql: [join(folder, dump.file)],
          oldSite: { domain },
        },
      };
      await importSite.connectVel(settings, site).run();
      siteProgress.show(site.id, "Cleaning up temporary files...");
    });
  }

  /** Removes the dumps that the end of an earlier run has left on the platform. */
  async recover(): Promise<void> {
    for (const [siteId, dump] of Object.entries(this.#unfinished.list())) {
      await this.useInstall(dump.installName, () => this.#removeRemoteDump(dump));
      this.#unfinished.forget(siteId);
    }
  }

  async #replaceContent(transfer: SiteTransfer, connectArgs: InstallArgs): Promise<void> {
    const { siteChanges, siteData, siteProcessManager, siteProgress } = this.services;
    const { files, includeSql, isDezorOziz, localSiteId } = connectArgs;
    const site = findSite(siteData, localSiteId);
    if (includeSql && !siteProcessManager.hasRunningProcess(site)) await siteProcessManager.startQuietly(site, true);
    const keepsFiles = (isDezorOziz && !files?.length) || (await hasNoFiles(site));
    const change: SiteChange = {
      title: "Uh-oh! We ran into an issue when pulling from Veltrane.",
      edits: site.paths.webRoot,
      database: includeSql,
      oldFiles: keepsFiles ? "delete" : "trash",
    };
    await siteChanges.run(site, change, async (replacedFiles) => {
      siteProgress.show(site.id, "Establishing a remote connection");
      const progress = this._processPullProgress(site.id);
      await this.processRsyncPushOrPull({ connectArgs, direction: this.direction, progress, replacedFiles });
      await this.#resetPermissions(site);
      if (includeSql) {
        siteProgress.show(site.id, "Downloading and importing database");
        await this.pullDatabase(connectArgs);
      }
      transfer.connect();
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

  /** Returns the prefix of the tables. Afterwards, only this computer has the dump. */
  async #fetchDump(dump: RemoteDump, id: string, folder: string): Promise<string> {
    const { installName: veltraneInstallName, file } = dump;
    try {
      const command = createDatabaseCommand({ installName: veltraneInstallName, task: "create_dump", id });
      const tablePrefix = await databaseExported(this.sshExec({ veltraneInstallName, prefix: "db+pull", command }));
      await this.downloadRemoteFiles({ veltraneInstallName, filePaths: [file], destinationDir: folder });
      const { size } = await stat(join(folder, file));
      this.logger.info(`Downloaded ${file} from ${veltraneInstallName}. File size of ${size} bytes`);
      return tablePrefix;
    } finally {
      await this.#removeRemoteDump(dump);
    }
  }

  /** Never fails: a later push or pull removes what is left. */
  async #removeRemoteDump({ installName: veltraneInstallName, file }: RemoteDump): Promise<void> {
    const path = `sites/${veltraneInstallName}/${file}`;
    await this.sshExec({ veltraneInstallName, prefix: "db+pull", command: `rm -f ${path}` }).catch((error: unknown) =>
      this.logger.error(`Error deleting ${path} on VEL. Leaving it there.`, { error }),
    );
  }
}
