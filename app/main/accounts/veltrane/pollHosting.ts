import { PollingTimer } from "../../../node/PollingTimer.ts";
import { FetchError } from "../../../shared/hostingApi/errors.ts";

interface Polling<Value> {
  read: () => Promise<Value>;
  isDone: (value: Value) => boolean;
  intervalMs: number;
  limitMs: number;
}

const mostLostReads = 5;

/**
 * Waits until the hosting platform has done something. It may be out of reach for a while, since people close their
 * computers and change networks. But an error answer ends the wait.
 */
export async function pollHosting<Value>({ read, isDone, intervalMs, limitMs }: Polling<Value>): Promise<Value> {
  const { promise, resolve, reject } = Promise.withResolvers<Value>();
  const timer = new PollingTimer();
  let isReading = false;
  let lostReads = 0;
  const look = async () => {
    // A platform that answers slowly needs no more questions.
    if (isReading) return;
    isReading = true;
    try {
      const value = await read();
      lostReads = 0;
      if (isDone(value)) resolve(value);
    } catch (error) {
      lostReads++;
      if (!(error instanceof FetchError) || lostReads === mostLostReads) reject(error as Error);
    }
    isReading = false;
    if (timer.getElapsedTime()! >= limitMs) {
      reject(new Error(`Veltrane has not finished after ${limitMs / 60_000} minutes.`));
    }
  };
  timer.start(look, intervalMs, limitMs);
  return await promise.finally(() => timer.stop());
}
