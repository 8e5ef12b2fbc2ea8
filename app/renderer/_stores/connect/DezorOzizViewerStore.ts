import { action, computed, makeObservable, observable, observableRef, runInAction } from "mobx";
import {
  ConnectDirection,
  ConnectFileInfoType,
  ConnectForceSync,
  ConnectRootTreeNodePath,
  ConnectSyncOperation,
} from "../../../shared/constants/connect.ts";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import type { ConnectManifest, SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import { LatestRequest } from "../../_helpers/LatestRequest.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { ConnectEnvironment } from "./ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";
import { findWordPressProblem, needsWordPressCheck, requestManifest, type ComparedSites } from "./DezorOzizRequests.ts";
import {
  calculateChildrenSummary,
  closeToggleDirectory,
  convertIndexMapsToPathsWithNodeMap,
  convertIndexToMap,
  isCarriedOut,
  recursivelyProcessChildrenSelectedState,
  recursivelyProcessParentsSelectedState,
  type DezorOzizNodeMap,
  type DezorOzizTreeNode,
  type DirectoryOpenStates,
} from "./DezorOzizViewerStoreHelpers.ts";

export interface SyncDetails {
  connectDirection: ConnectDirection;
  $site: SiteStore;
  hostId: HostId;
  remoteSite: RemoteSite | undefined;
  environment: ConnectEnvironment | undefined;
}

/** The files that a push or pull would change, and which of them somebody has ticked. */
export class DezorOzizViewerStore {
  details: SyncDetails | undefined = undefined;
  /** Stays true after a failure, since there is nothing to transfer then either. */
  isLoading = false;
  /** Whether somebody has tried again after a failure. */
  retried = false;
  /** Lists files that are older on the sending side too. Stays for other sites, until somebody changes it. */
  forceSyncAllFiles = false;
  /** After the list has arrived: what Tarnwell has prepared for it. */
  manifestRequestToken: string | number | undefined = undefined;
  /** The root and all rows, in display order. Changed rows come in a new list. */
  dataAllList: readonly DezorOzizTreeNode[] | undefined = undefined;
  directoryOpenStateMap: DirectoryOpenStates = new Map();
  manifestProblem: string | undefined = undefined;
  wordPressProblem: string | undefined = undefined;
  isCheckingWordPress = false;
  #nodes: DezorOzizNodeMap = new Map();
  /** What people have ticked and unticked for which sites, oldest first. A list that is loaded again looks like before. */
  readonly #ticks = new Map<string, [path: string, selected: boolean][]>();
  readonly #requests = new LatestRequest();

  constructor() {
    makeObservable(this, {
      details: observableRef,
      isLoading: observable,
      retried: observable,
      forceSyncAllFiles: observable,
      dataAllList: observableRef,
      directoryOpenStateMap: observableRef,
      manifestProblem: observable,
      wordPressProblem: observable,
      isCheckingWordPress: observable,
      errorCode: computed,
      isPushRefused: computed,
      dataFiltered: computed,
      dataSelected: computed,
      dataSelectedAddedAndModifiedCount: computed,
      dataSelectedRemovedCount: computed,
      dataSelectedFileSize: computed,
      setSyncDetailsAndCreateManifest: action,
      retry: action,
      onChangeForceSync: action,
      onChangeRowData: action,
      onChangeRootSelected: action,
      onCloseToggleDirectory: action,
    });
  }

  /** Trying again doesn't help against an unfit WordPress, so that comes first. */
  get errorCode(): string | undefined {
    return this.wordPressProblem ?? this.manifestProblem;
  }

  /** Whether the remote site can't take a push, whatever is ticked, or that isn't known yet. */
  get isPushRefused(): boolean {
    return this.isCheckingWordPress || this.wordPressProblem !== undefined;
  }

  get rootTreeNode(): DezorOzizTreeNode | undefined {
    return this.dataAllList?.[0];
  }

  /** The rows outside closed folders. Missing until the list has arrived. */
  get dataFiltered(): DezorOzizTreeNode[] | undefined {
    const isOpen = (path: string) => (this.directoryOpenStateMap.get(path) ?? true) === true;
    return this.dataAllList?.filter(({ parentPath }) => parentPath && isOpen(parentPath));
  }

  /** What will be done. */
  get dataSelected(): DezorOzizTreeNode[] {
    return this.dataAllList?.filter(isCarriedOut) ?? [];
  }

  get dataSelectedAddedAndModifiedCount(): number {
    return this.#count(ConnectSyncOperation.ADD);
  }

  get dataSelectedRemovedCount(): number {
    return this.#count(ConnectSyncOperation.RM);
  }

  /** In megabytes. */
  get dataSelectedFileSize(): number {
    const side = this.details?.connectDirection === ConnectDirection.PULL ? "remote" : "local";
    const sizeBytes = this.dataSelected.reduce((sum, node) => sum + (node[side]?.size ?? 0), 0);
    return Math.round((sizeBytes / 1024 ** 2) * 100) / 100;
  }

  /** Begins a new list. Without a remote site and an environment, there is none. */
  setSyncDetailsAndCreateManifest(details: SyncDetails): void {
    this.details = details;
    this.retried = false;
    this.#load();
  }

  /** Whether the rows are about these sites and can be transferred. The page may know a little earlier of other sites. */
  isReadyFor(details: SyncDetails): boolean {
    if (this.isLoading || this.isPushRefused || !this.details) return false;
    return describeSites(details) === describeSites(this.details);
  }

  /** The next list has everything ticked. */
  forgetTicks(): void {
    this.#ticks.clear();
  }

  retry(): void {
    this.retried = true;
    this.#load();
  }

  onChangeForceSync(mode: ConnectForceSync): void {
    this.forceSyncAllFiles = mode === ConnectForceSync.FORCE;
    this.#load();
  }

  /** The table has changed the row already. */
  onChangeRowData({ colKey, rowData: node }: { colKey: string; rowData: DezorOzizTreeNode }): void {
    if (colKey !== "selected") return;
    const type = node.children ? "directory" : "file";
    analyticsV2.trackEvent(node.selected ? "v2_msv_file_include" : "v2_msv_file_exclude", { type });
    this.#tick(node, node.selected === true);
    this.#publish();
  }

  onChangeRootSelected(selected: boolean): void {
    const { rootTreeNode } = this;
    if (!rootTreeNode) return;
    analyticsV2.trackEvent(selected ? "v2_msv_file_include_all" : "v2_msv_file_exclude_all");
    this.#tick(rootTreeNode, selected);
    this.#publish();
  }

  onCloseToggleDirectory(folder: DezorOzizTreeNode): void {
    const states = new Map(this.directoryOpenStateMap);
    const isClosed = closeToggleDirectory(folder, states);
    this.directoryOpenStateMap = states;
    analyticsV2.trackEvent("v2_msv_toggle_tree", { action: isClosed ? "collapse" : "uncollapse" });
  }

  getSyncInstructions(): SyncInstructions {
    const instructions: SyncInstructions = { add: [], rm: [], ln: [], mkdir: [] };
    for (const { syncOperation, path } of this.dataSelected) instructions[syncOperation!].push(path);
    return instructions;
  }

  #count(operation: ConnectSyncOperation): number {
    return this.dataSelected.filter(({ syncOperation }) => syncOperation === operation).length;
  }

  #tick(node: DezorOzizTreeNode, selected: boolean): void {
    const sites = describeSites(this.details!);
    // What was done in the folder before no longer counts.
    const others = (this.#ticks.get(sites) ?? []).filter(([path]) => !`${path}/`.startsWith(`${node.path}/`));
    this.#ticks.set(sites, [...others, [node.path, selected]]);
    setTick(node, selected, this.#nodes);
  }

  #load(): void {
    const isLatest = this.#requests.begin();
    this.#nodes = new Map();
    this.dataAllList = undefined;
    this.manifestRequestToken = undefined;
    this.manifestProblem = undefined;
    this.wordPressProblem = undefined;
    const { remoteSite, environment } = this.details ?? {};
    const sites = remoteSite && environment && { ...this.details!, remoteSite, environment };
    this.isLoading = sites !== undefined;
    this.isCheckingWordPress = sites !== undefined && needsWordPressCheck(sites);
    if (!sites) return;
    if (this.isCheckingWordPress) void this.#checkWordPress(sites, isLatest);
    void this.#loadManifest(sites, isLatest);
  }

  async #checkWordPress(sites: ComparedSites, isLatest: () => boolean): Promise<void> {
    const problem = await findWordPressProblem(sites).catch((error: unknown) => {
      reportError(error);
      return "error-comparing-wordpress";
    });
    if (!isLatest()) return;
    runInAction(() => {
      this.isCheckingWordPress = false;
      this.wordPressProblem = problem;
    });
  }

  async #loadManifest(sites: ComparedSites, isLatest: () => boolean): Promise<void> {
    const token = Math.random();
    this.manifestRequestToken = token;
    const record = analyticsV2.trackEventWithStatus("v2_msv_dry_run");
    record("start");
    let problem = "error-indexing";
    try {
      const { response } = await requestManifest(sites, token, this.forceSyncAllFiles);
      if (!isLatest()) {
        record("cancel");
        return;
      }
      if ("syncInstructions" in response) {
        this.#showManifest(response as ConnectManifest);
        record("success");
        return;
      }
      // A cancelled request has no code.
      problem = response.errorCode || problem;
    } catch (error) {
      reportError(error);
    }
    record("failure");
    if (isLatest()) runInAction(() => (this.manifestProblem = problem));
  }

  #showManifest({ syncInstructions, localIndex, remoteIndex, partialMigrationID }: ConnectManifest): void {
    const nodes = convertIndexMapsToPathsWithNodeMap(
      syncInstructions,
      convertIndexToMap(localIndex),
      convertIndexToMap(remoteIndex),
    );
    for (const [path, selected] of this.#ticks.get(describeSites(this.details!)) ?? []) {
      const node = nodes.get(path);
      if (node) setTick(node, selected, nodes);
    }
    const states: DirectoryOpenStates = new Map();
    for (const node of nodes.values()) if (isClosedAtFirst(node)) closeToggleDirectory(node, states);
    runInAction(() => {
      this.#nodes = nodes;
      this.directoryOpenStateMap = states;
      this.manifestRequestToken = partialMigrationID;
      this.isLoading = false;
      this.#publish();
    });
  }

  /** Rows are no observables: with a hundred thousand of them, that would take seconds. */
  #publish(): void {
    const list = [...this.#nodes.values()];
    calculateChildrenSummary(list[0]!);
    this.dataAllList = list;
  }
}

const describeSites = ({ connectDirection, $site, hostId, remoteSite, environment }: SyncDetails) =>
  JSON.stringify([connectDirection, $site.id, hostId, remoteSite?.id, environment]);

function setTick(node: DezorOzizTreeNode, selected: boolean, nodes: DezorOzizNodeMap): void {
  node.selected = selected;
  recursivelyProcessChildrenSelectedState(node, selected);
  recursivelyProcessParentsSelectedState(node, nodes);
}

const openAtFirst = ["./wp-content", "./wp-content/plugins", "./wp-content/themes"];

/** People first see which plugins, themes and other folders have changes. */
const isClosedAtFirst = ({ type, path, parentPath }: DezorOzizTreeNode) =>
  type === ConnectFileInfoType.MKDIR &&
  [ConnectRootTreeNodePath, ...openAtFirst].includes(parentPath) &&
  !openAtFirst.includes(path);
