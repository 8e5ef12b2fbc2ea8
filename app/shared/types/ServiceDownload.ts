import type { DownloadItem } from "./DownloadItem.ts";

/**
 * One step on the way to a service. What is not to be extracted is not downloaded either: it only names a version that
 * is there, in place of the wanted one.
 */
export type ServiceDownload = Pick<DownloadItem, "label" | "url" | "size" | "extract" | "dest" | "md5Hash"> & {
  onCancel?: () => Promise<void>;
};
