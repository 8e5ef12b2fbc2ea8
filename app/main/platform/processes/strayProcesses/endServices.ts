import { endProcesses } from "./endProcesses.ts";
import { findStrayProcesses } from "./findStrayProcesses.ts";
import { listProcesses } from "./listProcesses.ts";

// A process of its own, started when the application quits. Its arguments are the folders that the servers run from.

await endProcesses(findStrayProcesses(await listProcesses(), process.argv.slice(2)));
