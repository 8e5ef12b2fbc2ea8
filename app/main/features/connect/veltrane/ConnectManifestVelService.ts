import { ConnectDirection } from "../../../../shared/constants/connect.ts";
import type {
  ConnectFileInfo,
  ConnectManifestReply,
  SyncInstructions,
} from "../../../../shared/types/ConnectManifest.ts";
import { waitForAll } from "../../../../node/waitForAll.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import { requireSiteFolder } from "../../../sites/siteProcesses/requireSiteFolder.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import type { InstallArgs } from "./findInstall.ts";
import type { ConnectFileModification } from "./rsyncOutput.ts";
import type { VELBaseService } from "./VELBaseService.ts";
import { ConnectManifestBaseService } from "../manifests/ConnectManifestBaseService.ts";
import { findRemovable } from "../manifests/findRemovable.ts";
import { listFolders } from "../manifests/listFolders.ts";
import { readFiles } from "../manifests/readFiles.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "orvelLogger" | "siteData" | "siteQueue"> & {
  velConnectBase: Pick<VELBaseService, "ensureSSHKey" | "listModifications">;
};

/** Of files that are alike on both sides, nobody asks anything: a site may have 50,000 of them. */
interface Differences {
  localFiles: ConnectFileInfo[];
  remoteFiles: ConnectFileModification[];
  links: Set<string>;
}

/** Finds out how a site differs from an environment on Veltrane. */
export class ConnectManifestVelService extends ConnectManifestBaseService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    super(services);
    this.#services = services;
  }

  listen(): void {
    this.#services.addIpcAsyncListener("connectManifestVelService:create", (...request) => this.create(...request));
  }

  async create(
    manifestRequestToken: number,
    direction: ConnectDirection,
    siteId: string,
    fullSync: boolean,
    veltraneSiteId: string,
    veltraneInstallName: string,
    veltraneInstallId: string,
    veltranePrimaryDomain: string,
  ): Promise<ConnectManifestReply> {
    return await this.answer(manifestRequestToken, "Error creating manifest for Vel", async () => {
      // In the middle of a change, files are missing that would count as deleted. The list itself takes no turn: it depends on
      // the line, and people may want to stop the site.
      await this.#services.siteQueue.run(siteId, () => Promise.resolve());
      const site = findSite(this.#services.siteData, siteId);
      requireSiteFolder(site);
      await this.#services.velConnectBase.ensureSSHKey();
      const install = { veltraneSiteId, veltraneInstallName, veltraneInstallId, veltranePrimaryDomain };
      const connectArgs = { ...install, localSiteId: siteId, includeSql: false };
      const differences =
        direction === ConnectDirection.PUSH
          ? await this.#listPush(connectArgs)
          : await this.#listPull(connectArgs, site.paths.webRoot);
      const { localFiles, remoteFiles, links } = differences;
      const files = remoteFiles.filter(({ path }) => !listFolders(path).some((folder) => links.has(folder)));
      return {
        syncInstructions: this.generateSyncInstructions(localFiles, files, direction, fullSync),
        localIndex: { free: null, files: localFiles },
        remoteIndex: { free: null, files },
      };
    });
  }

  /** Without `fullSync`, files that are newer on the side that receives keep their content. */
  generateSyncInstructions(
    localFiles: ConnectFileInfo[],
    changes: ConnectFileModification[],
    direction: ConnectDirection,
    fullSync: boolean,
  ): SyncInstructions {
    const localTimes = new Map(localFiles.map(({ path, mtime }) => [path, mtime]));
    const isNewer = ({ path, mtime, instruction }: ConnectFileModification) => {
      const localTime = localTimes.get(path);
      if (instruction !== "modify" || localTime === undefined) return true;
      return direction === ConnectDirection.PUSH ? localTime > mtime : mtime > localTime;
    };
    const select = (isWanted: (change: ConnectFileModification) => boolean) =>
      changes.filter(isWanted).map(({ path }) => path);
    return {
      add: select((change) => change.type === "-" && change.instruction !== "delete" && (fullSync || isNewer(change))),
      rm: findRemovable(select(({ instruction }) => instruction === "delete")),
      ln: [],
      mkdir: select(({ instruction, type }) => instruction === "create" && type === "d"),
    };
  }

  /** rsync tells the times of the side that sends, so only a pull tells those of the platform. */
  async #listPush(connectArgs: InstallArgs): Promise<Differences> {
    const { velConnectBase } = this.#services;
    const [changes, pulled] = await waitForAll([
      velConnectBase.listModifications({ connectArgs, direction: ConnectDirection.PUSH }),
      velConnectBase.listModifications({ connectArgs, direction: ConnectDirection.PULL, includeIgnored: true }),
    ]);
    const times = new Map(pulled.map(({ path, mtime }) => [path, mtime]));
    const remoteFiles = changes.map((change) => {
      const mtime = times.get(change.path) ?? (change.instruction === "modify" ? undefined : 0);
      if (mtime === undefined) this.logger.warn(`Can't find ${change.path} within the remote file list.`);
      return { ...change, mtime: mtime ?? change.mtime };
    });
    const localFiles = changes.filter(({ instruction }) => instruction !== "delete");
    return { localFiles, remoteFiles, links: findLinks(changes, pulled.filter(isLink)) };
  }

  async #listPull(connectArgs: InstallArgs, publicFolder: string): Promise<Differences> {
    const changes = await this.#services.velConnectBase.listModifications({
      connectArgs,
      direction: ConnectDirection.PULL,
    });
    const paths = changes.filter(({ instruction }) => instruction !== "download").map(({ path }) => path);
    const localFiles = (await readFiles(publicFolder, paths)).filter((file) => file !== undefined);
    const folders = localFiles.filter(({ type }) => type === "d");
    return { localFiles, remoteFiles: changes, links: findLinks(changes, folders) };
  }
}

const isLink = ({ instruction, type }: ConnectFileModification) => instruction === "create" && type === "-";

/**
 * Gives the links of both sides, which rsync would replace. What they lead to stays as it is, such as a theme that somebody
 * develops elsewhere. `targetFiles` are the folders and links on the side that receives.
 */
function findLinks(changes: ConnectFileModification[], targetFiles: { path: string }[]): Set<string> {
  const targets = new Set(targetFiles.map(({ path }) => path));
  // A folder that is created although it seems to be there is a link.
  const links = changes.filter(
    (change) => isLink(change) || (change.instruction === "create" && targets.has(change.path)),
  );
  return new Set(links.map(({ path }) => path));
}
