import { describeReason } from "../../../node/describeReason.ts";
import { HttpRetryError } from "../../platform/http/fetchWithRetry.ts";
import { OAuthError } from "../../platform/signIn/OAuthError.ts";
import { SignInTimeoutError } from "../../platform/signIn/signIn.ts";

const helpPage = "docs/cloudStorage.md";
const longestText = 300;

/** Says in plain words why a provider has given no access. */
export function describeFailure(error: unknown, providerName: string): string {
  if (error instanceof SignInTimeoutError) {
    // A provider that doesn't know the application says so in the browser, and sends nobody back.
    return `No answer came from the browser. If you saw an error there, ${providerName} probably doesn't know Orvel's client identifier: see ${helpPage}.`;
  }
  if (error instanceof HttpRetryError) return `${providerName} can't be reached (${describeReason(error.lastError)}).`;
  if (error instanceof OAuthError) {
    if (error.code === "access_denied") return "Access was denied in the browser.";
    if (error.code === "invalid_client") {
      return `${providerName} doesn't accept Orvel's client identifier: see ${helpPage}.`;
    }
  }
  // Some of these texts come from outside.
  const reason = describeReason(error);
  return reason.length > longestText ? `${reason.slice(0, longestText)}…` : reason;
}
