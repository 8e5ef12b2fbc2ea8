/** Tarnwell has understood a request and won't do what it asks, so there is no use in asking again. */
export class RefusedError extends Error {
  override readonly name = "RefusedError";
}
