import { type Configuration, DefaultConfig } from "./Configuration.ts";
import { FetchError, ResponseError } from "./errors.ts";

export interface RequestOptions {
  /** Begins with a slash. */
  path: string;
  method: string;
  headers: Record<string, string | undefined>;
  query?: object;
  body?: unknown;
}

interface Sending {
  url: string;
  init: RequestInit;
}

type Send = (url: string, init: RequestInit) => Promise<Response>;

/** Each function may return something else to go on with. */
export interface Middleware {
  pre?(context: Sending & { fetch: Send }): Promise<Sending | void>;
  post?(context: Sending & { fetch: Send; response: Response }): Promise<Response | void>;
  /** There was no answer. `response` is what an earlier middleware has put in its place. */
  onError?(context: Sending & { fetch: Send; error: unknown; response?: Response }): Promise<Response | void>;
}

/** Changes a request just before it is sent. */
export type InitOverrides =
  | RequestInit
  | ((request: {
      init: Omit<RequestInit, "body"> & { body?: unknown };
      context: RequestOptions;
    }) => Promise<RequestInit>);

/** What all clients of the hosting API have in common. None keeps anything of a request. */
export class BaseAPI {
  static readonly #jsonMime = /^(application\/json|[^;/ \t]+\/[^;/ \t]+\+json)[ \t]*(;.*)?$/i;

  readonly configuration: Configuration;
  #middleware: Middleware[];

  constructor(configuration: Configuration = DefaultConfig) {
    this.configuration = configuration;
    this.#middleware = configuration.middleware;
  }

  /** Returns another client. This one stays as it is. */
  withMiddleware(...middleware: Middleware[]): this {
    const next = this.clone();
    next.#middleware.push(...middleware);
    return next;
  }

  withPreMiddleware(...functions: Middleware["pre"][]): this {
    return this.withMiddleware(...functions.map((pre) => ({ pre })));
  }

  withPostMiddleware(...functions: Middleware["post"][]): this {
    return this.withMiddleware(...functions.map((post) => ({ post })));
  }

  clone(): this {
    const next = new (this.constructor as new (configuration: Configuration) => this)(this.configuration);
    next.#middleware = [...this.#middleware];
    return next;
  }

  isJsonMime(mime: string | null | undefined): boolean {
    return BaseAPI.#jsonMime.test(mime ?? "");
  }

  /** Fails if the answer is no success. */
  async request(context: RequestOptions, initOverrides?: InitOverrides): Promise<Response> {
    const { url, init } = await this.createFetchParams(context, initOverrides);
    const response = await this.#send(url, init);
    if (response?.ok) return response;
    throw new ResponseError(response, "Response returned an error code");
  }

  async createFetchParams(context: RequestOptions, initOverrides?: InitOverrides): Promise<Sending> {
    const { basePath, credentials, headers: commonHeaders, queryParamsStringify } = this.configuration;
    const { path, method, query = {}, body } = context;
    const hasQuery = Object.keys(query).length > 0;
    const url = basePath + path + (hasQuery ? `?${queryParamsStringify(query)}` : "");
    const headers = Object.fromEntries(
      Object.entries({ ...commonHeaders, ...context.headers }).filter(
        (header): header is [string, string] => header[1] !== undefined,
      ),
    );
    const init = { method, headers, body, credentials };
    const overrides = typeof initOverrides === "function" ? await initOverrides({ init, context }) : initOverrides;
    const merged = { ...init, ...overrides };
    const isReady = [FormData, URLSearchParams, Blob].some((type) => merged.body instanceof type);
    const mustEncode = !isReady && this.isJsonMime(headers["Content-Type"]);
    return { url, init: { ...merged, body: mustEncode ? JSON.stringify(merged.body) : (merged.body as BodyInit) } };
  }

  readonly #send: Send = async (url, init) => {
    const fetch = this.#send;
    let sending: Sending = { url, init };
    for (const middleware of this.#middleware) {
      sending = (await middleware.pre?.({ fetch, ...sending })) ?? sending;
    }
    let response = await this.#fetch(sending);
    for (const middleware of this.#middleware) {
      // With a copy, a middleware can read the body, and others still can too.
      response = (await middleware.post?.({ fetch, ...sending, response: response.clone() })) ?? response;
    }
    return response;
  };

  async #fetch(sending: Sending): Promise<Response> {
    try {
      return await (this.configuration.fetchApi ?? fetch)(sending.url, sending.init);
    } catch (error) {
      let response: Response | undefined;
      for (const middleware of this.#middleware) {
        const context = { fetch: this.#send, ...sending, error, response: response?.clone() };
        response = (await middleware.onError?.(context)) ?? response;
      }
      if (response) return response;
      if (!(error instanceof Error)) throw error;
      throw new FetchError(error, "The request failed and the interceptors did not return an alternative response");
    }
  }
}
