import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import type { match as Match } from "react-router-dom";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { DownloadItem } from "../../shared/types/DownloadItem.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import type { SiteMessage } from "../../shared/types/SiteMessage.ts";
import { DownloaderItem } from "../_components/feedback/DownloaderItem.tsx";
import { DownloaderOverlay } from "../_components/feedback/DownloaderOverlay.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { useSiteMessage } from "../_stores/useSiteMessage.ts";

interface SiteMessageOverlayProps {
  site: Pick<SiteJSON, "id" | "name">;
  siteStatus: SiteStatus | undefined;
  /** The match of the route that shows a site. It says which site's page this is. */
  match: Match<{ siteID?: string }> | null;
}

const coveringStatuses: string[] = [
  "exporting",
  "saving",
  "restoring_backup",
  "deleting",
  "deleting_backup",
  "backing_up",
  "downloading_backup",
  "importing_backup",
];
const coveringBeginnings = ["pulling", "pushing", "adding", "provisioning", "restoring_backup", "deleting_backup"];

/** Covers the page of a busy site and shows the progress. */
export const SiteMessageOverlay = observer(function SiteMessageOverlay(props: SiteMessageOverlayProps) {
  const { site, siteStatus, match } = props;
  const downloads = useServiceDownloads(site.id);
  const ownMessage = useSiteMessage(match, site.id);
  const isCovered =
    siteStatus !== undefined &&
    (HooksRenderer.applyFilters("allowedSiteOverlayStatuses", [...coveringStatuses]).includes(siteStatus) ||
      coveringBeginnings.some((beginning) => siteStatus.startsWith(beginning)));
  if (downloads.length === 0 && !isCovered) return null;

  const running = downloads.flatMap((item, index) =>
    ["in-progress", "importing"].includes(item.status) ? [{ item, position: index + 1 }] : [],
  );
  return (
    <DownloaderOverlay>
      {running.map(({ item, position }) => (
        <DownloaderItem
          key={item.id ?? item.url}
          label={item.label}
          position={position}
          count={downloads.length}
          progress={item.progress}
          {...(item.status === "importing" && { progressText: "Importing..." })}
          downloaded={toMegabytes(item.downloaded)}
          itemSize={toMegabytes(item.size)}
          onCancel={() => sendIPCEvent("downloaderQueue.environment-extras.cancel")}
        />
      ))}
      {running.length === 0 && (
        <DownloaderItem {...(describeStatus(siteStatus, site) ?? ownMessage ?? { stripes: true })} />
      )}
    </DownloaderOverlay>
  );
});

/** Downloads of services that this site needs. */
function useServiceDownloads(siteId: string): readonly DownloadItem[] {
  const [queue, setQueue] = useState<{ items: DownloadItem[]; siteId: string | null }>({ items: [], siteId: null });
  useEffect(() => {
    const stopListening = onIPCEvent("downloaderQueue.environment-extras.update", (items, servedSiteId) =>
      setQueue({ items, siteId: servedSiteId }),
    );
    // This request also triggers the event. Unlike the answer, the event says which site the queue is for.
    ipcAsync("downloaderService:getQueue", "environment-extras").catch(reportError);
    return stopListening;
  }, []);
  return queue.siteId === siteId ? queue.items : [];
}

function toMegabytes(bytes: number): number {
  return Math.round(bytes / 1_000_000);
}

/** Messages for work whose progress can't be measured. */
function describeStatus(
  status: SiteStatus | undefined,
  { id, name }: Pick<SiteJSON, "id" | "name">,
): (Partial<SiteMessage> & { onCancel?: () => void }) | undefined {
  const cancelManifest = () => sendIPCEvent(`manifestService.${id}.cancel`);
  switch (status) {
    case "pulling_request_backup":
      return {
        label: `Packing up ${name} on Tarnwell`,
        progressText: "Don't worry if this takes some time to complete!",
        onCancel: () => {
          sendIPCEvent(`pullService.cancel.${id}`);
          cancelManifest();
        },
      };
    case "pulling_provisioning":
      return { label: "Provisioning site" };
    case "pulling_finalizing":
      return { label: "Finalizing pull" };
    case "pushing_processing":
      return { label: "Processing pushed site" };
    case "pushing_preparing":
      return {
        label: "Preparing to push",
        progressText: "This won't take long!",
        cancelText: "Cancel push",
        onCancel: () => {
          sendIPCEvent(`ConnectV2.push.${id}.cancel`);
          cancelManifest();
        },
      };
    default:
      return undefined;
  }
}
