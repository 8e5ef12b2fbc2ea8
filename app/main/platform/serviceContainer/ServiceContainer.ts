import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

/** A `factory` or `singleton` is created once, when it is first read. A `transient` is created on every read. */
export type Entry<Service, Registry> =
  | { value: Service }
  | { factory: (services: Registry) => Service }
  | { singleton: new (services: Registry) => Service }
  | { transient: new (services: Registry) => Service };

export type Entries<Registry> = { [Name in keyof Registry]: Entry<Registry[Name], Registry> };

const logger = orvelLogger.child({ thread: "main", class: "ServiceContainer" });

export class ServiceContainer<Registry extends object = PlatformFloor> {
  /** Reading a member creates the service, so a service can read its collaborators in its constructor or later. */
  readonly services = {} as Registry;
  readonly #entries: Entries<Registry>;
  readonly #built = new Map<keyof Registry, unknown>();
  readonly #beingBuilt: (keyof Registry)[] = [];

  constructor(entries: Entries<Registry>) {
    this.#entries = entries;
    for (const name of Object.keys(entries) as (keyof Registry)[]) {
      Object.defineProperty(this.services, name, { enumerable: true, get: () => this.get(name) });
    }
  }

  has(name: PropertyKey): name is keyof Registry {
    return Object.hasOwn(this.#entries, name);
  }

  get<Name extends keyof Registry>(name: Name): Registry[Name] {
    if (!this.has(name)) throw new Error(`There is no service "${String(name)}".`);
    const entry = this.#entries[name];
    if ("value" in entry) return entry.value;
    if (this.#built.has(name)) return this.#built.get(name) as Registry[Name];

    const firstTurn = this.#beingBuilt.indexOf(name);
    if (firstTurn >= 0) {
      const loop = [...this.#beingBuilt.slice(firstTurn), name].join(" → ");
      throw new Error(`Services need each other while they are being built: ${loop}`);
    }
    this.#beingBuilt.push(name);
    try {
      if ("transient" in entry) return new entry.transient(this.services);
      const service = "factory" in entry ? entry.factory(this.services) : new entry.singleton(this.services);
      this.#built.set(name, service);
      return service;
    } finally {
      this.#beingBuilt.pop();
    }
  }

  /**
   * Calls `onDestroy` on all services that were created, at the same time. If one fails or exceeds the time limit, it
   * is logged and doesn't hold up the others.
   */
  async destroyAll(timeoutMs: number): Promise<void> {
    const unfinished = new Set<string>();
    const destroy = async (name: string, service: { onDestroy(): unknown }) => {
      unfinished.add(name);
      const startMs = performance.now();
      try {
        await service.onDestroy();
        logger.info(`${name} has ended`, { durationMs: Math.round(performance.now() - startMs) });
      } catch (error) {
        logger.error(`${name} failed to end`, { error });
      }
      unfinished.delete(name);
    };
    const { promise: timeout, resolve } = Promise.withResolvers<void>();
    const timer = setTimeout(resolve, timeoutMs);
    const ends = [...this.#built].flatMap(([name, service]) =>
      hasOnDestroy(service) ? destroy(String(name), service) : [],
    );
    await Promise.race([Promise.all(ends), timeout]);
    clearTimeout(timer);
    if (unfinished.size > 0) logger.error(`Not waiting any longer for ${[...unfinished].join(", ")}`);
  }
}

function hasOnDestroy(service: unknown): service is { onDestroy(): unknown } {
  return typeof (service as { onDestroy?: unknown } | null | undefined)?.onDestroy === "function";
}
