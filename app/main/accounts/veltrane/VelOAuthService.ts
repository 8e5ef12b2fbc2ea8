import { isTokenExpired } from "../../../shared/helpers/isTokenExpired.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";

/** What is stored about the sign-in to the main hosting platform. */
export interface VelTokens {
  accessToken?: string;
  /** In milliseconds since the epoch. */
  expiration?: number;
}

/** Knows as whom the application talks to the main hosting platform. */
export class VelOAuthService {
  readonly #userData: AccountsFloor["userData"];

  constructor({ userData }: Pick<AccountsFloor, "userData">) {
    this.#userData = userData;
  }

  /** Returns nothing if nobody is signed in. */
  async getAccessToken(): Promise<string | undefined> {
    const { accessToken, expiration } = this.#userData.get<VelTokens>("velOAuth", {});
    return isTokenExpired(expiration, 0) ? undefined : accessToken;
  }
}
