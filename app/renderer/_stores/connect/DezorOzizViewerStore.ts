import { makeObservable, observable } from "mobx";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import type { SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { ConnectEnvironment } from "./ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";

export interface SyncDetails {
  connectDirection: ConnectDirection;
  $site: SiteStore;
  hostId: HostId;
  remoteSite: RemoteSite | undefined;
  environment: ConnectEnvironment | undefined;
}

/** The files that a push or pull would change, and which of them somebody has ticked. */
export class DezorOzizViewerStore {
  isLoading = false;
  /** Whether the remote site can't take a push now, whatever is ticked. */
  isPushRefused = false;
  forceSyncAllFiles = false;
  /** After the list has arrived: what the older platform has prepared for it. */
  manifestRequestToken: string | number | undefined;
  dataSelectedAddedAndModifiedCount = 0;
  dataSelectedRemovedCount = 0;

  constructor() {
    makeObservable(this, { isLoading: observable, isPushRefused: observable });
  }

  setSyncDetailsAndCreateManifest(_details: SyncDetails): void {}

  getSyncInstructions(): SyncInstructions {
    return { add: [], rm: [], ln: [], mkdir: [] };
  }
}
