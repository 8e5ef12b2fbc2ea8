import type { DownloadItem } from "./DownloadItem.ts";

/**
 * A download that a site's services need. If `extract` is false, nothing is downloaded: the label then names the
 * installed version that is used instead of the requested one.
 */
export type ServiceDownload = Pick<DownloadItem, "label" | "url" | "size" | "extract" | "dest" | "md5Hash"> & {
  onCancel?: () => Promise<void>;
};
