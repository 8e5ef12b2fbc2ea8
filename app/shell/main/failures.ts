/** Lets a listener's failure end as an unhandled one of this process, without stopping who called the listener. */
export function rethrowAsync(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}

/** For listeners whose caller has more to do. */
export function callListener<Args extends unknown[]>(listener: (...args: Args) => unknown, ...args: Args): void {
  try {
    listener(...args);
  } catch (error) {
    rethrowAsync(error);
  }
}

export function describeFailure(error: unknown): { message: string; stack?: string } {
  return error instanceof Error ? { message: error.message, stack: error.stack } : { message: String(error) };
}
