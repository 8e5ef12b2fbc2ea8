import type { ConnectDirection } from "../../../../shared/constants/connect.ts";
import type { HostId } from "../../../../shared/constants/siteRecords.ts";
import type { ConnectEnvironment } from "../../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import type { SiteStore } from "../../../_stores/SiteStore.ts";

interface DezorOzizViewerProps {
  isShowing: boolean;
  $site: SiteStore;
  connectDirection: ConnectDirection;
  hostId: HostId;
  hostName: string;
  remoteSite: RemoteSite | undefined;
  environment: ConnectEnvironment | undefined;
}

/** Lies beside the drawer, where its veil is otherwise. Lets people choose the files of a push or pull. */
export function DezorOzizViewer(_props: DezorOzizViewerProps) {
  return null;
}
