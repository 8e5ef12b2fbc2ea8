/** The provider has refused. To ask it again would not help. */
export class OAuthError extends Error {
  override readonly name = "OAuthError";
  /** One of the standard's words, such as `access_denied` or `invalid_client`, if the provider keeps to them. */
  readonly code: string | undefined;

  constructor(message: string, code?: string) {
    super(message);
    this.code = code;
  }
}
