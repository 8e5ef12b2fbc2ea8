/**
 * Keeps what the method gives for some time, under one key whatever its arguments. A promise is kept as it is, also when
 * it fails.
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
