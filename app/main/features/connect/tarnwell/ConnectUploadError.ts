/** Tarnwell has refused the archive of a push. */
export class ConnectUploadError extends Error {
  override readonly name = "ConnectUploadError";
  /** The HTTP status. */
  readonly errorCode: number;
  readonly errorMessage: string;

  constructor(errorCode: number, errorMessage: string) {
    super(`Tarnwell has refused the upload with HTTP ${errorCode} ${errorMessage}`.trim());
    this.errorCode = errorCode;
    this.errorMessage = errorMessage;
  }
}
