import type { Hub } from "../../../../../test/standIns/Hub.ts";
import type { HubTunnels } from "../HubTunnels.ts";

/** Asks the hub's stand-in like somebody who is signed in. */
export function askHub({ addresses, signIn }: Hub): HubTunnels {
  const authorization = `Bearer ${signIn.issueTokens().access_token}`;
  const ask = async (query: string, variables?: object) => {
    const headers = { authorization, "content-type": "application/json" };
    const body = JSON.stringify({ query, variables });
    const response = await fetch(`${addresses.hub}/api/`, { method: "POST", headers, body });
    const { data, errors } = (await response.json()) as { data: never; errors?: { message: string }[] };
    if (errors) throw new Error(errors[0]!.message);
    return data;
  };
  return {
    async createTunnelRequest(requestInput) {
      const mutation = `mutation createTunnelRequest($requestInput: createTunnelRequestInput) {
        createTunnelRequest(input: $requestInput) { cluster_url uuid subdomain { name } auth }
      }`;
      return (await ask(mutation, { requestInput }))["createTunnelRequest"];
    },
    async getAvailableSubdomain() {
      const query = "{ availableSubdomain { name auth { credentials { username password } } } }";
      const { name, auth } = (await ask(query))["availableSubdomain"] as {
        name: string;
        auth: { credentials: { username: string; password: string } };
      };
      const { username, password } = auth.credentials;
      return { subdomain: name, basicAuthUsername: username, basicAuthPassword: password };
    },
  };
}
