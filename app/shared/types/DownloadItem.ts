/** One file of a download queue. */
export interface DownloadItem {
  /** Identifies the item. If it is missing, the address does. */
  id?: string;
  /** The name that windows show. */
  label: string;
  url: string;
  /** Whether the file is an archive that has to be unpacked. */
  extract: boolean;
  /** The path of the file, or of the folder for an archive's content. */
  dest: string;
  /** The expected hash of the file, in lower-case hexadecimal digits. */
  md5Hash?: string;
  /** In bytes. This is an estimate until the server sends the real size. */
  size: number;
  /** Bytes. */
  downloaded: number;
  /** Percent. */
  progress: number;
  /** Only add-ons set `importing`. */
  status: "waiting" | "in-progress" | "importing" | "done" | "aborted";
}
