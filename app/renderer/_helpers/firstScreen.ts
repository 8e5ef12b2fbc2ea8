/** A hidden window isn't painted, and must not wait for it. */
const LONGEST_WAIT_MS = 100;

const { promise, resolve } = Promise.withResolvers<void>();

/** Whatever the first screen doesn't need waits for this, because it would delay it. */
export const whenFirstScreenIsShown = promise;

export const reportFirstScreen = resolve;

/** Resolves when the browser has painted what was just rendered. */
export function whenPainted(): Promise<void> {
  return new Promise((resolvePainted) => {
    requestAnimationFrame(() => setTimeout(resolvePainted));
    setTimeout(resolvePainted, LONGEST_WAIT_MS);
  });
}

/**
 * Keeps code out of the first window. The returned function loads it when it is called, and by itself that happens right
 * after the first screen has appeared.
 */
export function loadAfterFirstScreen<Code>(load: () => Promise<Code>): () => Promise<Code> {
  // A failure is told when the code is needed, which tries again.
  whenFirstScreenIsShown.then(load).catch(() => undefined);
  return load;
}
