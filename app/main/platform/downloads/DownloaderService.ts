import { ipcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { DownloaderQueue } from "./DownloaderQueue.ts";

/** Shows the windows what is being downloaded. */
export class DownloaderService {
  readonly #services: Pick<PlatformFloor, "httpGateway" | "addIpcAsyncListener">;

  constructor(services: Pick<PlatformFloor, "httpGateway" | "addIpcAsyncListener">) {
    this.#services = services;
  }

  listen(): void {
    const { httpGateway, addIpcAsyncListener } = this.#services;
    addIpcAsyncListener(ipcEvents.DOWNLOADER_SERVICE.GET_QUEUE, (queueId) => {
      const queue = DownloaderQueue.getInstance(httpGateway, queueId);
      // The answer doesn't include the site that the downloads are for, but this event does.
      queue.sendUpdate();
      return [...queue.queue];
    });
  }
}
