import type { SignIn } from "../standIns/SignIn.ts";

/** Signs somebody in. Returns the tokens as the application stores them. */
export function issueStoredTokens<Account extends { email: string }>({ signIn }: { signIn: SignIn<Account> }) {
  const { id_token, access_token, refresh_token, expires_in } = signIn.issueTokens();
  return {
    idToken: id_token,
    accessToken: access_token,
    refreshToken: refresh_token,
    expiration: Date.now() + expires_in * 1000,
  };
}
