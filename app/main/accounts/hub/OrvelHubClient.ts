import { readText } from "../../../shared/helpers/readText.ts";
import { fetchWithTimeout } from "../../platform/http/fetchWithRetry.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";

interface Reply<Data> {
  data?: Data | null;
  errors?: { message?: unknown }[];
}

const timeoutMs = 30_000;

/** Asks Orvel Hub in the name of the user, if one is signed in. */
export class OrvelHubClient {
  readonly #orvelHubOAuth: AccountsFloor["orvelHubOAuth"];

  constructor({ orvelHubOAuth }: Pick<AccountsFloor, "orvelHubOAuth">) {
    this.#orvelHubOAuth = orvelHubOAuth;
  }

  /** Takes a GraphQL document. If the hub refuses, this fails with the hub's own message. */
  async request<Data>(query: string, variables?: object): Promise<Data> {
    const body = JSON.stringify({ query, variables });
    let isSignedIn = false;
    const response = await this.#orvelHubOAuth.sendWithToken((accessToken) => {
      isSignedIn = accessToken !== undefined;
      const authorization = accessToken ? `Bearer ${accessToken}` : "";
      const headers = { "content-type": "application/json", authorization };
      return fetchWithTimeout(this.#orvelHubOAuth.urls.API_ENDPOINT, { method: "POST", headers, body }, timeoutMs);
    });
    // A server in trouble may answer with a page.
    const reply = (await response.json().catch(() => ({}))) as Reply<Data>;
    const message = readText(reply.errors?.[0]?.message);
    if (message || !reply.data) {
      const reason = message ?? `Orvel Hub gave no answer (HTTP ${response.status}).`;
      throw new Error(isSignedIn ? reason : `You are not logged in to Orvel. ${reason}`);
    }
    return reply.data;
  }
}
