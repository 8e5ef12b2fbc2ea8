import { setImmediate } from "node:timers/promises";
import { KeyedLock } from "./KeyedLock.ts";

const turns = new KeyedLock();

/**
 * To be awaited before a program that many sites may need at the same moment. To start one holds up this process, the
 * longer the busier the machine is; between two of them, windows get their answers.
 */
export function turnToSpawn(): Promise<void> {
  return turns.run("spawn", () => setImmediate());
}
