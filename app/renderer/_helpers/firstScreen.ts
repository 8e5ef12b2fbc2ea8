const { promise, resolve } = Promise.withResolvers<void>();

/** Whatever the first screen doesn't need waits for this, because it would delay it. */
export const whenFirstScreenIsShown = promise;

export const reportFirstScreen = resolve;
