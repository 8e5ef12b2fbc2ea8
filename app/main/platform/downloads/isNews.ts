import { DownloadError } from "./DownloadError.ts";

/**
 * Whether the user has to be told of a failure. Of a download's he knows already, and while the application quits nothing
 * can go on.
 */
export function isNews(error: unknown): boolean {
  return !(error instanceof DownloadError) && !globalThis.quitFlags.willQuitApp;
}
