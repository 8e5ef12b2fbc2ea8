import { setTimeout as delay } from "node:timers/promises";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { getLogger } from "../../../shared/logging.ts";

interface TrackMessage {
  type: "track";
  event: string;
  userId: string | null;
  properties: object;
}

interface IdentifyMessage {
  type: "identify";
  userId: string | null;
  traits: object;
}

const waitForMoreMs = 200;
const timeLimitMs = 10_000;
// Further events are dropped, so that they don't fill the memory while the service hangs.
const mostWaiting = 500;

/**
 * Sends usage events to our analytics service in batches. Callers don't wait for the delivery and never see its errors.
 * Events that can't be delivered are dropped.
 */
export class AnalyticsClient {
  readonly #logger = getLogger({ thread: "main", class: "AnalyticsClient" });
  readonly #getWriteKey: () => string;
  readonly #ending = new AbortController();
  #waiting: string[] = [];
  #delivery: Promise<void> | undefined;

  constructor(getWriteKey: () => string) {
    this.#getWriteKey = getWriteKey;
  }

  send(message: TrackMessage | IdentifyMessage): void {
    if (this.#waiting.length === mostWaiting) return;
    this.#waiting.push(JSON.stringify({ ...message, timestamp: new Date().toISOString() }));
    this.#delivery ??= this.#deliver();
  }

  /** Sends all waiting events at once. Resolves when each one was delivered or dropped. */
  async end(): Promise<void> {
    this.#ending.abort();
    await this.#delivery;
  }

  async #deliver(): Promise<void> {
    while (this.#waiting.length > 0) {
      await delay(waitForMoreMs, undefined, { signal: this.#ending.signal }).catch(() => undefined);
      const messages = this.#waiting.splice(0);
      try {
        await this.#post(`{"messages":[${messages.join(",")}]}`);
      } catch (error) {
        this.#logger.debug(`Usage events were not sent: ${String(error)}`, { count: messages.length });
      }
    }
    this.#delivery = undefined;
  }

  async #post(body: string): Promise<void> {
    const response = await fetch(endpoints.usageEvents, {
      method: "POST",
      headers: {
        "content-type": "application/json",
        authorization: `Basic ${Buffer.from(`${this.#getWriteKey()}:`).toString("base64")}`,
      },
      body,
      signal: AbortSignal.timeout(timeLimitMs),
    });
    await response.body?.cancel();
    if (!response.ok) throw new Error(`The service answered with status ${response.status}.`);
  }
}
