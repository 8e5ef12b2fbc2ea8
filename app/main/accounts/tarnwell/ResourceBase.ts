import { waitForPlatform } from "../waitForPlatform.ts";
import { RefusedError } from "./RefusedError.ts";
import type { TarnwellAPI } from "./TarnwellAPI.ts";

export type ResourceId = number | string;

/** What callers may ask of a resource. The platform doesn't offer all of it everywhere. */
type Operation = "create" | "get" | "update";

interface Awaited<Item> {
  prop: keyof Item & string;
  /** Without it, any value that isn't empty ends the wait. */
  value?: string | null;
  /** Ends the wait with a failure. */
  errorValue?: string | null;
  /** Ends the wait early. */
  signal?: AbortSignal;
}

const mostRetries = 320;
const waitGrowth = 1.1;
const longestWaitMs = 30_000;

/** Something on Tarnwell. Without an id, it stands for all of its kind, or for a new one. */
export abstract class ResourceBase<Item extends object = Record<string, unknown>> {
  id: ResourceId | undefined;
  /** As the platform has last described it. */
  metadata: Item | null = null;
  protected readonly api: TarnwellAPI;
  protected abstract readonly segment: string;
  protected readonly missing: readonly Operation[] = [];
  readonly #parent: ResourceBase<object> | undefined;

  constructor(api: TarnwellAPI, id?: ResourceId, parent?: ResourceBase<object>) {
    this.api = api;
    this.id = id;
    this.#parent = parent;
  }

  /** The parts of its path. */
  get requestPath(): string[] {
    const path = [...(this.#parent?.requestPath ?? []), this.segment];
    if (!this.id) return path;
    const id = this.formatId(this.id);
    if (!/^[\w-]+$/.test(id)) throw new Error(`"${id}" can't be an id.`);
    return [...path, id];
  }

  async create(body: object = {}): Promise<this> {
    this.#check("create");
    if (this.id) throw new Error("Cannot create. ID already set.");
    this.metadata = await this.request("POST", body);
    this.id = (this.metadata as { id?: ResourceId } | null)?.id;
    return this;
  }

  async update(body: object = {}): Promise<void> {
    this.#check("update");
    if (!this.id) throw new Error("ID not set.");
    this.metadata = await this.request("PUT", body);
  }

  async get(): Promise<Item> {
    this.#check("get");
    if (!this.id) throw new Error("ID not set.");
    this.metadata = await this.request();
    return this.metadata!;
  }

  async list(query: Record<string, unknown> = {}): Promise<Item[]> {
    if (this.id) throw new Error("ID may not be set to list.");
    return (await this.request<Item[]>("GET", undefined, query)) ?? [];
  }

  /** Returns null if the answer has no content. */
  request<Reply = Item>(method = "GET", body?: object, query?: Record<string, unknown>): Promise<Reply | null> {
    return this.api.request<Reply>({ path: this.requestPath.join("/"), method, body, query });
  }

  /** Reads the resource with longer and longer pauses, for up to two hours and a half, until it is as awaited. */
  async pollFor({ prop, value = null, errorValue = null, signal }: Awaited<Item>): Promise<Item> {
    if (!this.id) throw new Error("ID must be provided to poll resource.");
    const isDone = (item: Item | null) => {
      const current: unknown = item?.[prop];
      if (errorValue !== null && current === errorValue) throw new Error("Tarnwell reports that it has failed.");
      return Boolean(current) && (value === null || current === value);
    };
    try {
      this.metadata = await waitForPlatform({
        platform: "Tarnwell",
        read: () => this.request(),
        isDone,
        isLost: (error) => !(error instanceof RefusedError),
        pausesMs: pauseLongerAndLonger(this.api.firstWaitMs),
        signal,
      });
      return this.metadata!;
    } catch (error) {
      signal?.throwIfAborted();
      const expectation = `"${prop}" is expected to be "${value}".`;
      const { stack } = error as Error;
      throw new Error(`API is not returning expected response. ${expectation}\nStack:\n${stack}`, { cause: error });
    }
  }

  protected formatId(id: ResourceId): string {
    return String(id);
  }

  #check(operation: Operation): void {
    if (this.missing.includes(operation)) throw new Error("Not implemented.");
  }
}

function* pauseLongerAndLonger(firstWaitMs: number): Iterable<number> {
  yield 0;
  for (let retry = 0; retry < mostRetries; retry++) yield Math.min(firstWaitMs * waitGrowth ** retry, longestWaitMs);
}
