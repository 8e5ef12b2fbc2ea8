import { readFile } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import { Orvel } from "../test/support/startOrvel.ts";
import type { Measurement } from "./Measurement.ts";

async function measureAfter(idleMs: number): Promise<number> {
  await using orvel = await Orvel.start();
  await orvel.nextWindow();
  await delay(idleMs);
  const status = await readFile(`/proc/${orvel.process.pid}/status`, "utf8");
  return Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1024;
}

export const idleMemory: Measurement = {
  name: "Memory of the idle main process, against the 90 MB it may take",
  unit: "MB",
  limit: 1,
  async measure() {
    // The first start after a change also compiles the code. It keeps the result for the next one after 3 seconds.
    await measureAfter(4000);
    // What a start leaves behind goes back to the system with the next garbage collection, and 8 seconds later.
    return { ours: await measureAfter(20_000), bare: 90 };
  },
};
