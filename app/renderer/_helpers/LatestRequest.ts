/** For answers that may come too late: each request makes the earlier ones outdated. */
export class LatestRequest {
  #latest = {};

  /** The returned function says whether this request is still the latest one. */
  begin(): () => boolean {
    const own = {};
    this.#latest = own;
    return () => this.#latest === own;
  }
}
