import { ConnectDirection } from "../../../../shared/constants/connect.ts";
import type {
  ConnectFileInfo,
  ConnectManifestReply,
  SyncInstructions,
} from "../../../../shared/types/ConnectManifest.ts";
import { waitForAll } from "../../../../node/waitForAll.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import type { ConnectFileModification } from "../veltrane/rsyncOutput.ts";
import type { VELBaseService } from "../veltrane/VELBaseService.ts";
import { ConnectManifestBaseService } from "./ConnectManifestBaseService.ts";
import { findRemovable } from "./findRemovable.ts";
import { listFolders } from "./listFolders.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "orvelLogger" | "siteData"> & {
  velConnectBase: Pick<VELBaseService, "ensureSSHKey" | "listModifications">;
};

/** Finds out how a site differs from an environment on the main hosting platform. */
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
      const { siteData, velConnectBase } = this.#services;
      const { webRoot } = findSite(siteData, siteId).paths;
      const install = { veltraneSiteId, veltraneInstallName, veltraneInstallId, veltranePrimaryDomain };
      const connectArgs = { ...install, localSiteId: siteId, includeSql: false };
      await velConnectBase.ensureSSHKey();
      const isPush = direction === ConnectDirection.PUSH;
      const [localIndex, changes, remoteFiles] = await waitForAll([
        this._indexLocal(webRoot),
        velConnectBase.listModifications({ connectArgs, direction }),
        // rsync tells the times of the side that sends, so only a pull tells those of the platform.
        isPush
          ? velConnectBase.listModifications({ connectArgs, direction: ConnectDirection.PULL, includeIgnored: true })
          : [],
      ]);
      const files = isPush ? this.#addRemoteTimes(changes, remoteFiles) : changes;
      const links = findLinks(
        changes,
        isPush ? remoteFiles.filter(isLink) : localIndex.files.filter(({ type }) => type === "d"),
      );
      const remoteIndex = {
        free: null,
        files: files.filter(({ path }) => !listFolders(path).some((folder) => links.has(folder))),
      };
      const syncInstructions = this.generateSyncInstructions(localIndex.files, remoteIndex.files, direction, fullSync);
      return { syncInstructions, localIndex, remoteIndex };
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

  #addRemoteTimes(
    changes: ConnectFileModification[],
    remoteFiles: ConnectFileModification[],
  ): ConnectFileModification[] {
    const times = new Map(remoteFiles.map(({ path, mtime }) => [path, mtime]));
    return changes.map((change) => {
      const mtime = times.get(change.path) ?? (change.instruction === "modify" ? undefined : 0);
      if (mtime === undefined) this.logger.warn(`Can't find ${change.path} within the remote file list.`);
      return { ...change, mtime: mtime ?? change.mtime };
    });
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
