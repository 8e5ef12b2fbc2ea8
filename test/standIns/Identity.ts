/*
 * Offers a sign-in service whose page and token routes come from `SignIn`, with a sign-out route
 * added here. The secret is drawn once per module load, and the sign-out reads its hint with the
 * same secret that went into the identity tokens.
 */
import { randomUUID } from "node:crypto";
import { listCallbacks } from "./callbacks.ts";
import { createJsonWebToken, readJsonWebToken } from "./jsonWebToken.ts";
import { sendPage } from "./page.ts";
import { SignIn } from "./SignIn.ts";
import { type Routes, StandIn } from "./StandIn.ts";

const afterSignOut = "tarnwell-orvel://?velOAuthLogout=true";
const secret = randomUUID();

/** Where people sign in to Veltrane. */
export class Identity extends StandIn {
  readonly signIn = new SignIn(
    {
      service: "Veltrane",
      clients: ["Hx4tWq9mPz2vLk7sRb3n"],
      callbacks: listCallbacks(["localhost"], [49054, 49055, 49056, 49057]),
      scopes: ["openid", "offline_access", "urn:veltrane:installs:rw", "urn:veltrane:accounts:rw"],
      rotatesRefreshTokens: true,
      lifetimeSeconds: 3600,
      createIdToken: ({ id, email }) => createJsonWebToken({ sub: id, email }, secret),
    },
    [
      { id: "user-ann", email: "ann@example.test", first_name: "Ann", last_name: "Baker", phone_number: null },
      { id: "user-bea", email: "bea@example.test", first_name: "Bea", last_name: "Miller", phone_number: null },
    ],
  );
  /**
   * Field initializers run in order, so `signIn` has to stay above this one, which already calls
   * it.
   */
  readonly routes: Routes = {
    ...this.signIn.listRoutes("identity/oauth2/default/v1/authorize", "identity/oauth2/default/v1/token"),
    "GET identity/oauth2/default/v1/logout": ({ query }) => {
      const isKnown = readJsonWebToken(query.get("id_token_hint") ?? "", secret);
      // The address must match to the character: one more slash at its end gives the 400 page.
      if (!isKnown || query.get("post_logout_redirect_uri") !== afterSignOut) {
        return sendPage("Bad request", "", 400);
      }
      return { status: 303, headers: { location: afterSignOut } };
    },
  };
}
