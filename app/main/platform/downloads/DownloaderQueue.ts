import { once } from "node:events";
import type { Response } from "undici";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { DownloadItem } from "../../../shared/types/DownloadItem.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { type HttpGateway, withoutQuery } from "../http/HttpGateway.ts";
import { getServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { DownloadError } from "./DownloadError.ts";
import { HashMismatchError, receiveFile } from "./receiveFile.ts";

type NewItem = Pick<DownloadItem, "label" | "url" | "extract" | "dest" | "size"> &
  Partial<DownloadItem> & {
    /** Called when the user cancels the item or its download fails. */
    onCancel?: () => unknown;
  };
type QueuedItem = NewItem & DownloadItem;

/** The items that one caller needs. */
interface Run {
  siteId: string | null;
  items: QueuedItem[];
}

/** Callers recognise by this text that the user has cancelled the download. */
const cancelMessage = "download canceled";

const logger = orvelLogger.child({ thread: "main", class: "DownloaderQueue" });

/**
 * Downloads files one after another and reports the progress to the windows. A caller adds all the files it needs and
 * then calls `run`. Several callers can use a queue at the same time.
 */
export class DownloaderQueue {
  static readonly #queues = new Map<string, DownloaderQueue>();
  static readonly #turns = new KeyedLock();

  readonly id: string;
  readonly #httpGateway: Pick<HttpGateway, "request">;
  /** The unfinished runs in their order. The last one has not started yet, and new items are added to it. */
  #runs: Run[] = [{ siteId: null, items: [] }];
  readonly #downloads = new WeakMap<QueuedItem, Promise<void>>();

  private constructor(httpGateway: Pick<HttpGateway, "request">, id: string) {
    this.#httpGateway = httpGateway;
    this.id = id;
  }

  /** Returns the only queue with this id. Without `siteId`, the queue keeps its current site. */
  static getInstance(httpGateway: Pick<HttpGateway, "request">, id: string, siteId?: string | null): DownloaderQueue {
    const queue = DownloaderQueue.#queues.get(id) ?? new DownloaderQueue(httpGateway, id);
    DownloaderQueue.#queues.set(id, queue);
    if (siteId) queue.#runs.at(-1)!.siteId = siteId;
    return queue;
  }

  /** The site whose files are being downloaded, or the last site that used the queue. */
  get siteId(): string | null {
    return this.#runs[0]!.siteId;
  }

  get queue(): readonly QueuedItem[] {
    return [...new Set(this.#runs.flatMap(({ items }) => items))];
  }

  /** Doesn't download a file twice: if another run already brings it to the same place, the next run waits for that. */
  addItem(item: NewItem): void {
    if (typeof item !== "object" || item === null) {
      logger.error(`${String(item)} is not a valid component to download.`);
      return;
    }
    const known = this.queue.find((each) => isSame(each, item) && each.dest === item.dest && each.status !== "aborted");
    this.#runs.at(-1)!.items.push(known ?? { progress: 0, downloaded: 0, status: "waiting", ...item });
    this.sendUpdate();
  }

  updateItem(item: Pick<DownloadItem, "id" | "url">, changes: Partial<QueuedItem>): void {
    const queued = this.queue.find((each) => isSame(each, item));
    if (queued) Object.assign(queued, changes);
    this.sendUpdate();
  }

  clear(): void {
    this.#runs = [{ siteId: this.siteId, items: [] }];
    this.sendUpdate();
  }

  /**
   * Downloads everything that was added since the last call, after the earlier runs have ended. Stops at the first item
   * that fails, and rejects. If the user cancels an item, the run stops too, but it rejects only with `rejectOnCancel`.
   */
  async run({ rejectOnCancel = false }: { rejectOnCancel?: boolean } = {}): Promise<void> {
    const run = this.#runs.at(-1)!;
    if (run.items.length === 0) return;
    this.#runs.push({ siteId: run.siteId, items: [] });
    try {
      await DownloaderQueue.#turns.run(this.id, () => this.#downloadAll(run.items));
    } catch (error) {
      if (rejectOnCancel || !isCancellation(error)) throw error;
    } finally {
      this.#runs = this.#runs.filter((each) => each !== run);
      this.sendUpdate();
    }
  }

  async #downloadAll(items: QueuedItem[]): Promise<void> {
    const { messages } = getServiceContainer().services.desktopShell;
    const cancelChannel = `downloaderQueue.${this.id}.cancel`;
    const cancellation = new AbortController();
    const cancel = () => cancellation.abort();
    messages.on(cancelChannel, cancel);
    try {
      for (const item of items) await this.#downloadOnce(item, cancellation.signal);
    } catch (error) {
      // The next run may need these files too. Let it download them again, since what is left may be unusable.
      if (isCancellation(error)) for (const item of items) this.#downloads.delete(item);
      throw error;
    } finally {
      messages.off(cancelChannel, cancel);
    }
  }

  #downloadOnce(item: QueuedItem, signal: AbortSignal): Promise<void> {
    const download = this.#downloads.get(item) ?? this.#download(item, signal);
    this.#downloads.set(item, download);
    return download;
  }

  async #download(item: QueuedItem, signal: AbortSignal): Promise<void> {
    try {
      await this.#transfer(item, signal);
      this.#change(item, { progress: 100, status: "done" });
    } catch (error) {
      this.#change(item, { status: "aborted" });
      await item.onCancel?.();
      throw error;
    }
  }

  async #transfer(item: QueuedItem, signal: AbortSignal): Promise<void> {
    // The item before this one may have been as good as done.
    if (signal.aborted) throw new DownloadError(cancelMessage);
    const url = withoutQuery(item.url);
    requireHttps(item.url);
    const response = await this.#request(item.url, signal);
    requireHttps(response.url);
    this.#change(item, { status: "in-progress" });
    logger.debug("Downloading item.", { url });
    try {
      await receiveFile(response, item, {
        signal,
        onProgress: ({ percent, size }) =>
          this.#change(item, { progress: percent * 100, downloaded: size.transferred, size: size.total }),
      });
    } catch (error) {
      if (!signal.aborted) throw reportFailure(error as Error, url);
      logger.info("Cancelling download.", { url });
      throw new DownloadError(cancelMessage);
    }
    logger.debug("Successfully downloaded item.", { url });
  }

  /** Doesn't pass the signal on, because it would replace the gateway's timeout. Discards a late response instead. */
  async #request(url: string, signal: AbortSignal): Promise<Response> {
    // Some servers would compress the file, and then its length would be wrong.
    const response = this.#httpGateway.request(url, { headers: { "accept-encoding": "identity" } });
    const cancellation = once(signal, "abort").then(() => {
      response.then(({ body }) => body?.cancel()).catch(() => {});
      throw new DownloadError(cancelMessage);
    });
    return await Promise.race([response, cancellation]);
  }

  #change(item: QueuedItem, changes: Partial<DownloadItem>): void {
    Object.assign(item, changes);
    this.sendUpdate();
  }

  /** Tells the windows what is in the queue, and for which site. */
  sendUpdate(): void {
    const items = [...this.queue];
    sendIPCEvent("downloaderQueue.update", items, this.siteId);
    sendIPCEvent(`downloaderQueue.${this.id}.update`, items, this.siteId);
  }
}

function isCancellation(error: unknown): boolean {
  return error instanceof DownloadError && error.message === cancelMessage;
}

function isSame(one: Pick<DownloadItem, "id" | "url">, other: Pick<DownloadItem, "id" | "url">): boolean {
  return one.id && other.id ? one.id === other.id : one.url === other.url;
}

/** In production builds, throws for URLs without HTTPS, so that nobody can replace a program during its download. */
export function requireHttps(url: string): void {
  if (process.env.NODE_ENV === "production" && new URL(url).protocol !== "https:") {
    throw new Error(`${withoutQuery(url)} is not downloaded, since its address is not a secure one.`);
  }
}

/** Shows the error to the user, and returns the error that the run fails with. */
function reportFailure(error: Error, url: string): DownloadError {
  const isWrongFile = error instanceof HashMismatchError;
  getServiceContainer().services.errorHandler.tell({
    title: isWrongFile ? "Whoops!" : "Error!",
    text: isWrongFile
      ? "It looks like the downloaded file doesn't match the one we were expecting (hash mismatch). Please contact Tarnwell if this persists."
      : `${error.message}\n\nerror when trying to download file. Please contact Tarnwell if this persists.`,
    error,
    info: { url, ...(isWrongFile && { expected: error.expected, received: error.received }) },
  });
  return new DownloadError(error.message, { cause: error });
}
