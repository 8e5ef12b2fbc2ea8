import { AsyncLocalStorage } from "node:async_hooks";
import { KeyedLock } from "../../../node/KeyedLock.ts";

interface Operation {
  siteId: string;
  isRunning: boolean;
  /** The one that waits for this one. */
  outer: Operation | undefined;
  /** What still has to be done in the site's turn when the operation has given its answer. */
  rest: (() => Promise<void>)[];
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
    if (findOperation(outer, siteId)) return await operation();
    const { promise: answer, resolve, reject } = Promise.withResolvers<Result>();
    const hold = async () => {
      const rest: Operation["rest"] = [];
      await this.#perform({ siteId, isRunning: true, outer, rest }, operation).then(resolve, reject);
      for (const task of rest) await this.#perform({ siteId, isRunning: true, outer: undefined, rest }, task);
    };
    this.#lock.run(siteId, hold).catch(reject);
    return await answer;
  }

  /**
   * Leaves a task to the end of the site's turn, which has to be now: whoever waits for the operation that is going on gets
   * its answer first, and the next one begins when the task is done. The task may not fail.
   */
  runAfterwards(siteId: string, task: () => Promise<void>): void {
    findOperation(this.#current.getStore(), siteId)!.rest.push(task);
  }

  /** For what an operation begins without awaiting it, events included: from there, operations wait their turn. */
  runOutside<Result>(task: () => Result): Result {
    return this.#current.run(undefined, task);
  }

  async #perform<Result>(own: Operation, operation: () => Promise<Result>): Promise<Result> {
    try {
      return await this.#current.run(own, operation);
    } finally {
      own.isRunning = false;
    }
  }
}

/** The one on this site of which the given one is a part, if there is one. */
function findOperation(operation: Operation | undefined, siteId: string): Operation | undefined {
  if (!operation || (operation.isRunning && operation.siteId === siteId)) return operation;
  return findOperation(operation.outer, siteId);
}
