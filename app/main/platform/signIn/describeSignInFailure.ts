import { describeReason } from "../../../node/describeReason.ts";
import { HttpRetryError } from "../http/fetchWithRetry.ts";
import { OAuthError } from "./OAuthError.ts";
import { SignInTimeoutError } from "./signIn.ts";

const longestText = 300;

/** Says in plain words why a service has given no access. */
export function describeSignInFailure(error: unknown, service: string): string {
  if (error instanceof HttpRetryError) return `${service} can't be reached (${describeReason(error.lastError)}).`;
  if (error instanceof OAuthError && error.code === "access_denied") return "Access was denied in the browser.";
  if (error instanceof SignInTimeoutError) return "No answer came from the browser in time.";
  // Some of these texts come from outside.
  const reason = describeReason(error);
  return reason.length > longestText ? `${reason.slice(0, longestText)}…` : reason;
}
