interface Entry {
  value: unknown;
  expiresAtMs: number;
}

const aDayMs = 86_400_000;
const sweptAtOnce = 20;

/** A cache whose values expire. It is immutable: `set` returns a new cache. */
export class Cache {
  #entries: ReadonlyMap<string, Entry> = new Map();

  has(key: string, now = Date.now()): boolean {
    const entry = this.#entries.get(key);
    return entry !== undefined && now <= entry.expiresAtMs;
  }

  /** Throws if there is no such value or it has expired. */
  get(key: string, now = Date.now()): unknown {
    if (!this.has(key, now)) throw new Error(`The key ${key} does not exist`);
    return this.#entries.get(key)!.value;
  }

  /** `expires` is the lifetime of the value in milliseconds. */
  set(key: string, value: unknown, expires = aDayMs, now = Date.now()): Cache {
    return this.#with(this.#sweep(now).set(key, { value, expiresAtMs: now + expires }));
  }

  /** Returns a cache without the expired values, as far as a quick check finds them. */
  expire(): Cache {
    return this.#with(this.#sweep(Date.now()));
  }

  /** Checks the oldest entries, and continues only while many of them have expired. */
  #sweep(now: number): Map<string, Entry> {
    const entries = new Map(this.#entries);
    for (let removed = Infinity; removed > sweptAtOnce / 4;) {
      const expired = [...entries].slice(0, sweptAtOnce).filter(([, { expiresAtMs }]) => expiresAtMs < now);
      for (const [key] of expired) entries.delete(key);
      removed = expired.length;
    }
    return entries;
  }

  #with(entries: ReadonlyMap<string, Entry>): Cache {
    const cache = new Cache();
    cache.#entries = entries;
    return cache;
  }
}
