import { setTimeout as delay } from "node:timers/promises";

export interface RetryOptions {
  /** The time limit of each attempt. All times are in milliseconds. */
  timeout?: number;
  maxRetries?: number;
  /** Doubles with each further attempt. */
  retryDelayMs?: number;
  maxRetryDelayMs?: number;
}

export class HttpTimeoutError extends Error {
  override readonly name = "HttpTimeoutError";

  constructor(timeoutMs: number) {
    super(`Request timed out after ${timeoutMs}ms`);
  }
}

/** The server has answered, but not with what it was asked for. */
export class HttpStatusError extends Error {
  override readonly name = "HttpStatusError";
  readonly status: number;
  readonly body: string;

  constructor(status: number, body: string) {
    super(`HTTP ${status}: ${body}`);
    this.status = status;
    this.body = body;
  }
}

export class HttpRetryError extends Error {
  override readonly name = "HttpRetryError";
  readonly attempts: number;
  readonly lastError: Error;

  constructor(attempts: number, lastError: Error) {
    super(`HTTP request failed after ${attempts} attempts: ${lastError.message}`, { cause: lastError });
    this.attempts = attempts;
    this.lastError = lastError;
  }
}

/** Sends one request. The time limit includes reading the body. */
export async function fetchWithTimeout(url: string, options: RequestInit, timeoutMs: number): Promise<Response> {
  const timeout = AbortSignal.timeout(timeoutMs);
  const signals = options.signal ? [options.signal, timeout] : [timeout];
  try {
    return await fetch(url, { ...options, signal: AbortSignal.any(signals) });
  } catch (error) {
    throw error === timeout.reason ? new HttpTimeoutError(timeoutMs) : findReason(error);
  }
}

/** `fetch` itself only says that it has failed. */
function findReason(error: unknown): unknown {
  const { cause } = error as Error;
  return (cause instanceof AggregateError ? (cause.errors[0] as unknown) : cause) ?? error;
}

/**
 * Returns the first successful response. Tries again if the server is busy or unreachable, but not if it rejects the
 * request.
 */
export async function fetchWithRetry(
  url: string,
  options: RequestInit = {},
  { timeout = 30_000, maxRetries = 3, retryDelayMs = 1000, maxRetryDelayMs = 10_000 }: RetryOptions = {},
): Promise<Response> {
  const signal = options.signal ?? undefined;
  for (let attempt = 0; ; attempt++) {
    const outcome = await fetchWithTimeout(url, options, timeout).catch((error: Error) => error);
    if (outcome instanceof Response && outcome.ok) return outcome;
    const failure =
      outcome instanceof Response ? new HttpStatusError(outcome.status, await outcome.text().catch(() => "")) : outcome;
    if (outcome instanceof Response && outcome.status < 500 && outcome.status !== 429) throw failure;
    if (attempt === maxRetries) throw new HttpRetryError(attempt + 1, failure);
    await delay(Math.min(retryDelayMs * 2 ** attempt, maxRetryDelayMs), undefined, { signal });
  }
}
