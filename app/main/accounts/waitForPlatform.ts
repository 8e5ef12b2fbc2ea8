import { unlessAborted } from "../../node/unlessAborted.ts";

interface Wait<Value> {
  /** As people know it. */
  platform: string;
  read: () => Promise<Value>;
  /** Throws if the platform has failed. */
  isDone: (value: Value) => boolean;
  /** Whether a read has failed in a way that another one may not. Any other failure ends the wait. */
  isLost: (error: unknown) => boolean;
  /** How long to wait before each read. With the last one, the platform has taken too long. */
  pausesMs: Iterable<number>;
  /** Ends the wait early, with its reason. */
  signal?: AbortSignal | undefined;
}

/** One after the other. */
const mostLostReads = 5;

/**
 * Waits until a hosting platform has done something, which may take hours. People close their computers and change networks
 * meanwhile, so lost answers and time asleep don't end the wait.
 */
export async function waitForPlatform<Value>(wait: Wait<Value>): Promise<Value> {
  const { platform, read, isDone, isLost, pausesMs, signal = new AbortController().signal } = wait;
  const startMs = Date.now();
  let lostReads = 0;
  for (const pauseMs of pausesMs) {
    await unlessAborted(new Promise((resolve) => setTimeout(resolve, pauseMs)), signal);
    let value: Value;
    try {
      value = await unlessAborted(read(), signal);
      lostReads = 0;
    } catch (error) {
      lostReads++;
      if (signal.aborted || !isLost(error) || lostReads === mostLostReads) throw error;
      continue;
    }
    if (isDone(value)) return value;
  }
  throw new Error(`${platform} has not finished after ${Math.round((Date.now() - startMs) / 60_000)} minutes.`);
}

/** Pauses of the same length. */
export function* pauseRegularly(intervalMs: number, limitMs: number): Iterable<number> {
  for (let sumMs = 0; sumMs < limitMs; sumMs += intervalMs) yield intervalMs;
}
