import { ApolloClient, HttpLink, InMemoryCache } from "@apollo/client";
import { pageContext } from "../_helpers/pageContext.ts";

/** A catalogue that takes longer won't answer at all, and then users can at least try again. */
const TIMEOUT_MS = 30_000;

/** The client for the online catalogue of add-ons. Queries in components never use cached answers. */
export const addonServiceClient = new ApolloClient({
  link: new HttpLink({ uri: pageContext.addonsCatalogueAddress, fetch: fetchInTime }),
  cache: new InMemoryCache(),
  defaultOptions: { watchQuery: { fetchPolicy: "no-cache" } },
});

async function fetchInTime(address: RequestInfo | URL, options: RequestInit = {}): Promise<Response> {
  const timeout = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const signal = AbortSignal.any([timeout, options.signal ?? []].flat());
    const response = await fetch(address, { ...options, signal });
    // The connection can also break while the answer arrives.
    return new Response(await response.blob(), response);
  } catch (error) {
    if (timeout.aborted) throw new Error("The catalogue doesn’t answer.");
    if (options.signal?.aborted) throw error;
    throw new Error("Orvel can’t reach the catalogue. Please check your internet connection.", { cause: error });
  }
}
