import { describeSignInFailure } from "../../platform/signIn/describeSignInFailure.ts";
import { OAuthError } from "../../platform/signIn/OAuthError.ts";
import { SignInTimeoutError } from "../../platform/signIn/signIn.ts";

const helpPage = "docs/cloudStorage.md";

/** Says in plain words why a provider has given no access. */
export function describeFailure(error: unknown, providerName: string): string {
  if (error instanceof SignInTimeoutError) {
    // A provider that doesn't know the application says so in the browser, and sends nobody back.
    return `No answer came from the browser. If you saw an error there, ${providerName} probably doesn't know Orvel's client identifier: see ${helpPage}.`;
  }
  if (error instanceof OAuthError && error.code === "invalid_client") {
    return `${providerName} doesn't accept Orvel's client identifier: see ${helpPage}.`;
  }
  return describeSignInFailure(error, providerName);
}
