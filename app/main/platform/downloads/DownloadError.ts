/** A download has failed or was cancelled, and the user knows it: they cancelled it, or saw the queue's dialog. */
export class DownloadError extends Error {
  override readonly name = "DownloadError";
}
