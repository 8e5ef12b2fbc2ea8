import { setTimeout as delay } from "node:timers/promises";
import { describeReason } from "../../../node/describeReason.ts";
import { fetchWithTimeout } from "../../platform/http/fetchWithRetry.ts";

/** A site may take its time. Whoever hangs up early doesn't learn that it was made. */
const changeTimeoutMs = 60_000;

/**
 * Asks the hosting platform again while it is busy, with longer and longer pauses. After a server error or without an
 * answer, only what can be repeated is sent again: otherwise there could be two sites.
 */
export async function fetchPatiently(
  url: string,
  init: RequestInit,
  { firstPauseMs = 1000, patienceMs = 20_000 } = {},
): Promise<Response> {
  const isRepeatable = ["GET", "DELETE"].includes(init.method ?? "GET");
  const endMs = Date.now() + patienceMs;
  // A later attempt would have no time for an answer.
  const lastStartMs = endMs - patienceMs / 5;
  let mayBeDone = false;
  for (let pauseMs = firstPauseMs; ; pauseMs *= 2) {
    const timeoutMs = isRepeatable ? endMs - Date.now() : changeTimeoutMs;
    const outcome = await fetchWhole(url, init, timeoutMs).catch((error: Error) => error);
    const status = outcome instanceof Response ? outcome.status : undefined;
    // An earlier attempt has deleted it, although its answer was lost.
    if (status === 404 && init.method === "DELETE" && mayBeDone) return new Response(null, { status: 204 });
    const hasFailed = status === undefined || status >= 500;
    const mustWait = status === 429 || (hasFailed && isRepeatable);
    if (!mustWait || Date.now() + pauseMs > lastStartMs) {
      if (outcome instanceof Response) return outcome;
      throw new Error(`Veltrane gave no answer: ${describeReason(outcome)}`, { cause: outcome });
    }
    mayBeDone ||= hasFailed;
    await delay(pauseMs);
  }
}

/** The connection can also be lost in the middle of the body, so that is read here. */
async function fetchWhole(url: string, init: RequestInit, timeoutMs: number): Promise<Response> {
  const response = await fetchWithTimeout(url, init, timeoutMs);
  const { byteLength } = await response.clone().arrayBuffer();
  // A platform under repair answers with a page, and so does the network of a hotel before people have signed in there.
  const isPage = byteLength > 0 && response.headers.get("content-type")?.startsWith("text/html");
  if (response.ok && isPage) throw new Error("A web page came.");
  return response;
}
