import { readFile } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import { Orvel } from "../test/support/startOrvel.ts";
import type { Measurement } from "./Measurement.ts";

export const idleMemory: Measurement = {
  name: "Memory of the idle main process, against the 150 MB it may take",
  unit: "MB",
  limit: 1,
  async measure() {
    await using orvel = await Orvel.start();
    await orvel.nextWindow();
    await delay(5000);
    const status = await readFile(`/proc/${orvel.process.pid}/status`, "utf8");
    return { ours: Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1024, bare: 150 };
  },
};
