import { endpoints } from "../constants/endpoints.ts";
import type { Middleware } from "./BaseAPI.ts";
import { querystring } from "./querystring.ts";

export interface ConfigurationParameters {
  basePath?: string | null;
  /** Sends the requests in place of the platform's own `fetch`. */
  fetchApi?: (url: string, init: RequestInit) => Promise<Response>;
  middleware?: Middleware[];
  queryParamsStringify?: (parameters: object) => string;
  username?: string;
  password?: string;
  apiKey?: string | ((name: string) => string);
  accessToken?: string;
  /** Sent with every request. */
  headers?: Record<string, string | undefined>;
  credentials?: RequestCredentials;
}

/** The address of the hosting API. It is read anew each time, because tests move it. */
export function getBasePath(): string {
  return `${endpoints.hosting}/v1`;
}

/** Where a client of the hosting API sends its requests, how, and as whom. */
export class Configuration {
  config: ConfigurationParameters;

  constructor(config: ConfigurationParameters = {}) {
    this.config = config;
  }

  get basePath(): string {
    return this.config.basePath ?? getBasePath();
  }

  get fetchApi() {
    return this.config.fetchApi;
  }

  get middleware(): Middleware[] {
    return this.config.middleware ?? [];
  }

  get queryParamsStringify(): (parameters: object) => string {
    return this.config.queryParamsStringify ?? querystring;
  }

  get username(): string | undefined {
    return this.config.username;
  }

  get password(): string | undefined {
    return this.config.password;
  }

  get apiKey(): ((name: string) => string) | undefined {
    const { apiKey } = this.config;
    return typeof apiKey === "string" ? () => apiKey : apiKey;
  }

  get accessToken(): string | undefined {
    return this.config.accessToken;
  }

  get headers(): Record<string, string | undefined> | undefined {
    return this.config.headers;
  }

  get credentials(): RequestCredentials | undefined {
    return this.config.credentials;
  }
}

export const DefaultConfig = new Configuration();
