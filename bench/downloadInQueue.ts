import { EventEmitter } from "node:events";
import { DownloaderQueue } from "../app/main/platform/downloads/DownloaderQueue.ts";
import { HttpGateway } from "../app/main/platform/http/HttpGateway.ts";
import { setServiceContainer } from "../app/main/platform/serviceContainer/getServiceContainer.ts";
import type { ServiceContainer } from "../app/main/platform/serviceContainer/ServiceContainer.ts";

// Downloads one file in its own process. Reports how long that took and by how much the process grew.
const [url, dest] = process.argv.slice(2) as [string, string];
const desktopShell = { messages: new EventEmitter() };
setServiceContainer({ services: { desktopShell } } as unknown as ServiceContainer);

// The application has used this gateway before, to ask for the list of packages.
const httpGateway = new HttpGateway({});
await httpGateway.lengthRequest(url);

const restingBytes = process.memoryUsage().rss;
let mostBytes = restingBytes;
const watch = setInterval(() => {
  mostBytes = Math.max(mostBytes, process.memoryUsage().rss);
}, 10);
const startMs = performance.now();
const queue = DownloaderQueue.getInstance(httpGateway, "bench");
queue.addItem({ label: "File", url, dest, extract: false, size: 0 });
await queue.run();
process.send!({ tookMs: performance.now() - startMs, grownMb: (mostBytes - restingBytes) / 1e6 });
clearInterval(watch);
process.disconnect();
