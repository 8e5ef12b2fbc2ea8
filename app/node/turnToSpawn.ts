import { setImmediate } from "node:timers/promises";
import { KeyedLock } from "./KeyedLock.ts";

const turns = new KeyedLock();
/** So many times this process looks for news: a request comes in several parts, and its answer takes some steps too. */
const looksBetweenStarts = 4;

/**
 * Await this before starting a program that many sites may need at the same time. Starting a program blocks this
 * process, and for longer on a busy machine. Between two starts, it can answer requests from windows.
 */
export function turnToSpawn(): Promise<void> {
  return turns.run("spawn", async () => {
    for (let look = 0; look < looksBetweenStarts; look++) await setImmediate();
  });
}
