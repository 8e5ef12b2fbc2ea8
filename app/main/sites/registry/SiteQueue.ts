import { AsyncLocalStorage } from "node:async_hooks";
import { KeyedLock } from "../../../node/KeyedLock.ts";

interface Operation {
  siteId: string;
  isRunning: boolean;
  /** The one that waits for this one. */
  outer: Operation | undefined;
}

/**
 * Lets one operation at a time work on a site: start, stop, restart, swap of a service, dump, delete. The operations
 * that an operation awaits belong to it and run at once.
 */
export class SiteQueue {
  readonly #lock = new KeyedLock();
  readonly #current = new AsyncLocalStorage<Operation | undefined>();

  async run<Result>(siteId: string, operation: () => Promise<Result>): Promise<Result> {
    const outer = this.#current.getStore();
    if (isPartOf(outer, siteId)) return await operation();
    return await this.#lock.run(siteId, async () => {
      const own: Operation = { siteId, isRunning: true, outer };
      try {
        return await this.#current.run(own, operation);
      } finally {
        own.isRunning = false;
      }
    });
  }

  /** For what an operation begins without awaiting it, events included: from there, operations wait their turn. */
  runOutside<Result>(task: () => Result): Result {
    return this.#current.run(undefined, task);
  }
}

function isPartOf(operation: Operation | undefined, siteId: string): boolean {
  if (!operation) return false;
  return (operation.isRunning && operation.siteId === siteId) || isPartOf(operation.outer, siteId);
}
