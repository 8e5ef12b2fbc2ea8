/** The answer was no success. Its body is still unread. */
export class ResponseError extends Error {
  override readonly name: string = "ResponseError";
  readonly response: Response;

  constructor(response: Response, message?: string) {
    super(message);
    this.response = response;
  }
}

/** There was no answer. */
export class FetchError extends Error {
  override readonly name = "FetchError";

  constructor(cause: Error, message?: string) {
    super(message, { cause });
  }
}

/** The caller has left out what the request needs, so nothing was sent. */
export class RequiredError extends Error {
  override readonly name = "RequiredError";
  readonly field: string;

  constructor(field: string, message?: string) {
    super(message);
    this.field = field;
  }
}
