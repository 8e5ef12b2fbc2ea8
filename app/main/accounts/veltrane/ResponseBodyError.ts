import { describeReason } from "../../../node/describeReason.ts";
import { FetchError, ResponseError } from "../../../shared/hostingApi/errors.ts";

/** An error answer of the hosting platform, with what was tried and what the platform says. */
export class ResponseBodyError extends ResponseError {
  override readonly name = "ResponseBodyError";
  /** Null until `json` was called. */
  responseJson: unknown = null;

  async json(): Promise<this> {
    this.responseJson = await this.response.json().catch(() => ({ error: "Failed to parse JSON response" }));
    return this;
  }
}

/** Has an error say what people can understand, since windows show it. Other errors than those of requests stay as they are. */
export async function maybeFormatResponseError(error: unknown, prefix: string): Promise<unknown> {
  if (error instanceof FetchError) return new FetchError(error.cause as Error, describeReason(error));
  if (!(error instanceof ResponseError)) return error;
  const { status, statusText } = error.response;
  const message = `${prefix}: ${error.message}. ${status} ${statusText}`;
  return await new ResponseBodyError(error.response, message).json();
}
