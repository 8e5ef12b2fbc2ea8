/** A download's end that people know of already, from cancelling it or from the queue's own dialog. */
export class DownloadError extends Error {
  override readonly name = "DownloadError";
}
