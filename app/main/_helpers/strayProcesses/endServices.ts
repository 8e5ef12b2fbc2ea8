import { setTimeout as delay } from "node:timers/promises";
import { findStrayProcesses } from "./findStrayProcesses.ts";
import { listProcesses } from "./listProcesses.ts";
import { signalProcesses } from "./signalProcesses.ts";

// A process of its own, started when the application quits. Its arguments are the folders that the servers run from.

const asked = findStrayProcesses(await listProcesses(), process.argv.slice(2));
signalProcesses(asked, "SIGTERM");

if (asked.length > 0 && process.env.NODE_ENV !== "test") {
  await delay(10_000);
  // The application may run again by now, so nothing counts that was not there before.
  const isStubborn = ({ pid, startedAt }: { pid: number; startedAt: number }) =>
    asked.some((each) => each.pid === pid && each.startedAt === startedAt);
  signalProcesses((await listProcesses()).filter(isStubborn), "SIGKILL");
}
