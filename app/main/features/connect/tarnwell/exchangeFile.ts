import { requireHttps } from "../../../platform/downloads/DownloaderQueue.ts";
import { fetchWithRetry, HttpStatusError } from "../../../platform/http/fetchWithRetry.ts";

/** Lists of many files take their time on a slow line. */
const timeout = 5 * 60_000;

/**
 * Reads or writes one of the small files by which Tarnwell agrees on a push or pull. Their addresses hold a key, so no
 * failure names them.
 */
export async function exchangeFile(url: string | undefined, request: RequestInit, meaning: string): Promise<Response> {
  if (!url) throw new Error(`Tarnwell has no place for ${meaning}.`);
  requireHttps(url);
  try {
    const headers = { "Content-Type": "application/json" };
    return await fetchWithRetry(url, { ...request, headers }, { timeout });
  } catch (error) {
    const reason = (error as Error).cause ?? error;
    if (!(reason instanceof HttpStatusError)) throw error;
    throw new Error(`Tarnwell has refused ${meaning} with HTTP ${reason.status}.`);
  }
}
