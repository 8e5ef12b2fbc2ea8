import { endProcesses } from "./endProcesses.ts";
import { findStrayProcesses } from "./findStrayProcesses.ts";
import { listProcesses } from "./listProcesses.ts";

// Runs in its own process, started when the application quits. The arguments are the folders of the servers.

await endProcesses(findStrayProcesses(await listProcesses(), process.argv.slice(2)));
