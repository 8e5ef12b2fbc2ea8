/** One file of a download queue. */
export interface DownloadItem {
  /** Tells the item from others; where it is missing, the address does. */
  id?: string;
  /** What windows show for it. */
  label: string;
  url: string;
  /** Whether the file is an archive, whose content is wanted. */
  extract: boolean;
  /** The file, or the folder for an archive's content. */
  dest: string;
  /** What the file's bytes must come to, in lower-case hexadecimal digits. */
  md5Hash?: string;
  /** Bytes: an estimate until the server tells. */
  size: number;
  /** Bytes. */
  downloaded: number;
  /** Percent. */
  progress: number;
  /** Only add-ons set `importing`. */
  status: "waiting" | "in-progress" | "importing" | "done" | "aborted";
}
