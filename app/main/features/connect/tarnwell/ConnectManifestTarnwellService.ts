import { existsSync, lstatSync } from "node:fs";
import { join, posix, sep } from "node:path";
import { ConnectDirection, type TarnwellSiteEnvironment } from "../../../../shared/constants/connect.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type {
  ConnectFileInfo,
  ConnectManifest,
  ConnectManifestIndex,
  ConnectManifestReply,
} from "../../../../shared/types/ConnectManifest.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import type { ResourceSitePartialMigration } from "../../../accounts/tarnwell/resources.ts";
import { serverFiles } from "../../../sites/importers/serverFiles.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import { ConnectManifestBaseService } from "../manifests/ConnectManifestBaseService.ts";
import { listFolders } from "../manifests/listFolders.ts";
import { Cancellation } from "../Cancellation.ts";
import { exchangeFile } from "./exchangeFile.ts";
import { openRemoteSite } from "./openRemoteSite.ts";

type Collaborators = Pick<
  AccountsFloor & SitesFloor,
  "addIpcAsyncListener" | "desktopShell" | "orvelLogger" | "siteData" | "siteQueue" | "tarnwellAPI"
>;

interface Comparison {
  direction: ConnectDirection;
  tarnwellSiteID: string;
  environment: TarnwellSiteEnvironment;
  siteId: string;
  fullSync?: boolean | undefined;
  dbOnly?: boolean | undefined;
}

const nothing: ConnectManifestIndex = { free: null, files: [] };
/** Each server has its own. A site that is pulled without them must not delete them on the platform with its next push. */
const serverPaths = serverFiles.map((path) => `./${path.replaceAll(sep, "/")}`);

/** Finds out how a local site and one on Tarnwell differ, and has Tarnwell prepare for a transfer. */
export class ConnectManifestTarnwellService extends ConnectManifestBaseService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    super(services);
    this.#services = services;
  }

  listen(): void {
    this.#services.addIpcAsyncListener("manifestService:create", (...request) => this.create(...request));
  }

  /** For windows. They know a cancelled request by its token. */
  async create(
    manifestRequestToken: number,
    direction: ConnectDirection,
    tarnwellSiteID: string,
    environment: TarnwellSiteEnvironment,
    siteId: string,
    fullSync?: boolean,
    dbOnly?: boolean,
  ): Promise<ConnectManifestReply> {
    using cancellation = new Cancellation(this.#services.desktopShell, `manifestService.${siteId}.cancel`);
    const { signal } = cancellation;
    const comparison = { direction, tarnwellSiteID, environment, siteId, fullSync, dbOnly };
    const work = cancellation.unlessCancelled(this.compare(comparison, signal));
    const isCancelled = await work.then(
      () => false,
      () => signal.aborted,
    );
    if (isCancelled) return { manifestRequestToken: -1, response: {} };
    return await this.answer(manifestRequestToken, "Error creating manifest for Tarnwell Service", () => work);
  }

  /** What has been prepared waits for the transfer that names it. */
  async compare(comparison: Comparison, signal?: AbortSignal): Promise<Required<ConnectManifest>> {
    const { direction, siteId, fullSync, dbOnly } = comparison;
    const { siteData, siteQueue } = this.#services;
    const site = findSite(siteData, siteId);
    const isPull = direction === ConnectDirection.PULL;
    const migration = await this._createPartialMigration(comparison, site.host);
    const { id, index_url } = await migration.pollFor({ prop: "status", value: "ready", errorValue: "error", signal });
    const [remoteIndex, localIndex] = dbOnly
      ? [nothing, nothing]
      : await Promise.all([
          this._downloadRemoteIndex(index_url, signal).then(leaveOutServerFiles),
          // In the middle of a change, files are missing that would then count as deleted.
          siteQueue.run(siteId, () => this.#listLocalFiles(site, isPull)).then(leaveOutServerFiles),
        ]);
    signal?.throwIfAborted();
    // An empty list would delete everything here.
    if (isPull && !dbOnly && remoteIndex.files.length === 0) throw new Error("Tarnwell lists no files of this site.");
    const syncInstructions = isPull
      ? this._processIndexes(remoteIndex, leaveOutLinkedFolders(localIndex, remoteIndex, site.paths.webRoot), fullSync)
      : this._processIndexes(localIndex, remoteIndex, fullSync);
    return { partialMigrationID: id, syncInstructions, localIndex, remoteIndex };
  }

  /** A pull brings back a public folder that somebody has deleted. */
  async #listLocalFiles({ paths }: Site, mayBeMissing: boolean): Promise<ConnectManifestIndex> {
    return mayBeMissing && !existsSync(paths.webRoot) ? nothing : await this._indexLocal(paths.webRoot);
  }

  _marshallDirectionToAction(direction: ConnectDirection): "pack" | "unpack" {
    if (direction === ConnectDirection.PUSH) return "unpack";
    if (direction === ConnectDirection.PULL) return "pack";
    throw new Error("Invalid connectDirection");
  }

  async _createPartialMigration(
    { direction, ...place }: Pick<Comparison, "direction" | "tarnwellSiteID" | "environment">,
    localSiteDomain: string,
  ): Promise<ResourceSitePartialMigration> {
    const action = this._marshallDirectionToAction(direction);
    const migration = openRemoteSite(this.#services.tarnwellAPI, place).partialMigration();
    return await migration.create({ partial_migration: { action, local_site_domain: localSiteDomain } });
  }

  async _downloadRemoteIndex(
    indexUrl: string | undefined,
    signal: AbortSignal | null = null,
  ): Promise<ConnectManifestIndex> {
    const response = await exchangeFile(indexUrl, { signal }, "the list of the site's files");
    const { files } = Object(await response.json().catch(() => undefined)) as { files?: unknown };
    // Taken for an empty one, a pull would delete every local file.
    if (!Array.isArray(files) || !files.every(isFileInfo)) throw new Error("Tarnwell's list of files can't be read.");
    return { free: null, files };
  }
}

function leaveOutServerFiles({ files, ...index }: ConnectManifestIndex): ConnectManifestIndex {
  const isOfServer = (path: string) => serverPaths.some((file) => path === file || path.startsWith(`${file}/`));
  return { ...index, files: files.filter(({ path }) => !isOfServer(path)) };
}

/**
 * The platform lists a link to a folder alone, and this side what lies in the folder too: a pull would take that for deleted
 * there. Links come again with each pull, since they may lead elsewhere now. What is a folder of its own here stays one.
 */
function leaveOutLinkedFolders(
  localIndex: ConnectManifestIndex,
  remoteIndex: ConnectManifestIndex,
  publicFolder: string,
): ConnectManifestIndex {
  const remoteLinks = new Set(remoteIndex.files.flatMap(({ type, path }) => (type === "l" ? path : [])));
  const isLink = (path: string) =>
    lstatSync(join(publicFolder, path), { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
  const isLeftOut = ({ type, path }: ConnectFileInfo) =>
    listFolders(posix.dirname(path)).some((folder) => remoteLinks.has(folder)) ||
    (type === "d" && remoteLinks.has(path) && isLink(path));
  return remoteLinks.size === 0
    ? localIndex
    : { free: null, files: localIndex.files.filter((file) => !isLeftOut(file)) };
}

function isFileInfo(value: unknown): value is ConnectFileInfo {
  const { type, path, size, mtime } = Object(value) as Partial<Record<keyof ConnectFileInfo, unknown>>;
  const hasTexts = typeof type === "string" && typeof path === "string";
  return hasTexts && Number.isFinite(size) && Number.isFinite(mtime);
}
