import { Readable } from "node:stream";
import type { ReadableStream } from "node:stream/web";
import type { Dispatcher, RequestInit, Response } from "undici";
import type { Logger } from "../../../shared/logging.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import type { Cache } from "./Cache.ts";

export interface GatewayRequest extends Pick<RequestInit, "method" | "headers" | "body" | "redirect"> {
  /** The time limit for the headers in milliseconds. There is no limit for reading the body. */
  timeout?: number;
  /** Replaces the timeout. */
  signal?: AbortSignal;
  /** Used instead of the gateway's own choice between IPv6 and IPv4. */
  agent?: Dispatcher;
}

type Family = 4 | 6;

const networkFailures = new Set([
  "ETIMEDOUT",
  "ENETUNREACH",
  "EHOSTUNREACH",
  "ECONNRESET",
  "ECONNREFUSED",
  "EAI_AGAIN",
  "ENOENT",
  "ENOTFOUND",
  // The server has closed the connection without a response.
  "UND_ERR_SOCKET",
]);
const ipv6ProbeTimeoutMs = 12_000;
const ipv6BackOffMs = 10 * 60_000;

/**
 * Sends requests to other machines: over IPv6 while that works, otherwise over IPv4. An error status doesn't throw;
 * callers have to check the status.
 */
export class HttpGateway {
  readonly #logger: Logger | undefined;
  #cache: Cache | undefined;
  #ipv6IsHealthy: boolean | undefined;
  #preferIpv4UntilMs = 0;

  constructor({ cache, orvelLogger }: Partial<Pick<PlatformFloor, "cache" | "orvelLogger">>) {
    this.#cache = cache;
    this.#logger = orvelLogger?.child({ thread: "main", class: "HttpGateway" });
  }

  /** Resolves as soon as the response headers have arrived. */
  async request(url: string, options: GatewayRequest = {}): Promise<Response> {
    const timeoutMs = options.timeout ?? 60_000;
    if (options.agent) return await this.#attempt(url, options, options.agent, timeoutMs);

    const now = Date.now();
    if (now < this.#preferIpv4UntilMs) {
      this.#logger?.debug(`Network preference: using IPv4 (cached) for ${withoutQuery(url)}`, {
        ipv6IsHealthy: this.#ipv6IsHealthy,
        preferIpv4UntilMs: this.#preferIpv4UntilMs,
      });
      return await this.#attempt(url, options, 4, timeoutMs);
    }
    this.#logger?.debug(`Network preference: probing IPv6 first for ${withoutQuery(url)}`, { ipv6ProbeTimeoutMs });
    try {
      const response = await this.#attempt(url, options, 6, ipv6ProbeTimeoutMs);
      this.#ipv6IsHealthy = true;
      return response;
    } catch (error) {
      const code = failureCode(error);
      if (!networkFailures.has(code)) throw error;
      this.#ipv6IsHealthy = false;
      this.#preferIpv4UntilMs = now + ipv6BackOffMs;
      this.#logger?.warn(`IPv6 request failed; retrying via IPv4 for ${withoutQuery(url)}`, {
        code,
        preferIpv4UntilMs: this.#preferIpv4UntilMs,
      });
    }
    return await this.#attempt(url, options, 4, timeoutMs);
  }

  /** Returns the body as a stream, whatever the status. */
  async bodyRequest(url: string): Promise<Readable> {
    const { body } = await this.request(url);
    if (!body) throw new Error("Response body is unavailable");
    return Readable.fromWeb(body as ReadableStream);
  }

  /** Returns the parsed JSON response, and caches it for `expires` milliseconds. */
  async jsonRequest(url: string, options?: GatewayRequest, expires?: number): Promise<unknown> {
    const now = Date.now();
    if (this.#cache?.has(url, now)) return this.#cache.get(url, now);
    const response = await this.request(url, options);
    const value = await response.json();
    // Don't cache error responses, because values are cached for a day by default.
    if (response.ok) this.#cache = this.#cache?.set(url, value, expires);
    return value;
  }

  /** Returns the length in bytes that the server announces, or 0 if it doesn't. */
  async lengthRequest(url: string): Promise<number> {
    const { headers } = await this.request(url, { method: "HEAD" });
    return Number(headers.get("content-length"));
  }

  async #attempt(url: string, options: GatewayRequest, via: Family | Dispatcher, timeoutMs: number): Promise<Response> {
    const { method = "GET", headers, body, redirect, signal } = options;
    this.#logger?.debug(`External request to ${withoutQuery(url)}`, {
      fetchOptions: {
        url: withoutQuery(url),
        method,
        timeout: timeoutMs,
        hasBody: Boolean(body),
        redirect,
        headers: headers && [...new Headers(headers as HeadersInit).keys()],
      },
    });
    // Loading the HTTP client takes longer than many requests, so it is not loaded at start-up.
    const [{ fetch }, { familyAgents }] = await Promise.all([import("undici"), import("./familyAgents.ts")]);
    const timeout = new AbortController();
    const timer = setTimeout(() => {
      timeout.abort(new DOMException("The operation was aborted due to timeout", "TimeoutError"));
    }, timeoutMs);
    try {
      const dispatcher = typeof via === "number" ? familyAgents[via] : via;
      return await fetch(url, { method, headers, body, redirect, dispatcher, signal: signal ?? timeout.signal });
    } finally {
      clearTimeout(timer);
    }
  }
}

/** Returns a URL that is safe to log. The rest of it may contain an access key. */
export function withoutQuery(url: string): string {
  return url.replace(/[?#].*/s, "");
}

function failureCode(error: unknown): string {
  const { name, code, cause } = error as { name?: string; code?: string; cause?: { code?: string } };
  return name === "TimeoutError" ? "ETIMEDOUT" : ((typeof code === "string" ? code : cause?.code) ?? "");
}
