/**
 * Caches the method's result for `ttl` milliseconds. All arguments share one cached result. A promise is cached even if
 * it rejects.
 */
export function cacheMethod<This, Args extends unknown[], Result>(
  _key: string,
  method: (this: This, ...args: Args) => Result,
  ttl = 5000,
): (this: This, ...args: Args) => Result {
  let kept: { result: Result; until: number } | undefined;
  return function cached(...args) {
    if (kept?.result === undefined || performance.now() > kept.until) {
      kept = { result: method.apply(this, args), until: performance.now() + ttl };
    }
    return kept.result;
  };
}
