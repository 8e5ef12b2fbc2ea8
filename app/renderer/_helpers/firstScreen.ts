const LONGEST_PAINT_MS = 1000;

const { promise, resolve } = Promise.withResolvers<void>();

/** Whatever the first screen doesn't need waits for this, because it would delay it. */
export const whenFirstScreenIsShown = promise;

export const reportFirstScreen = resolve;

/** Resolves when the browser has painted what was just rendered. A hidden window isn't painted, so nothing waits then. */
export function whenPainted(): Promise<void> {
  return new Promise((resolvePainted) => {
    requestAnimationFrame(() => setTimeout(resolvePainted));
    setTimeout(resolvePainted, document.hidden ? 0 : LONGEST_PAINT_MS);
  });
}

/**
 * Keeps code out of the first window. The returned function does something with it, at once if the code is there. It is
 * loaded right after the first screen has appeared, or when it is needed before that.
 */
export function deferCode<Code>(load: () => Promise<Code>) {
  let code: Code | undefined;
  const loadOnce = async () => (code ??= await load());
  // A failure is told when the code is needed, which tries again.
  whenFirstScreenIsShown.then(loadOnce).catch(() => undefined);
  return async <Result>(task: (code: Code) => Result) => await task(code ?? (await loadOnce()));
}
