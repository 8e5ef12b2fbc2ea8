import type { Failure } from "../protocol.ts";

/** Throws the error as an uncaught one of this process, without stopping the caller of the listener. */
export function rethrowAsync(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}

/** Calls a listener. If it throws, the caller still goes on. */
export function callListener<Args extends unknown[]>(listener: (...args: Args) => unknown, ...args: Args): void {
  try {
    listener(...args);
  } catch (error) {
    rethrowAsync(error);
  }
}

export function describeFailure(error: unknown): Failure {
  if (!(error instanceof Error)) return { message: String(error) };
  const { message, stack, code } = error as NodeJS.ErrnoException;
  return { message, stack, code };
}
