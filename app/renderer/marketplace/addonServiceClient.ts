import { ApolloClient, HttpLink, InMemoryCache } from "@apollo/client";
import { endpoints } from "../../shared/constants/endpoints.ts";

/** The client for the online catalogue of add-ons. Queries in components never use cached answers. */
export const addonServiceClient = new ApolloClient({
  link: new HttpLink({ uri: () => endpoints.addonsCatalogue }),
  cache: new InMemoryCache(),
  defaultOptions: { watchQuery: { fetchPolicy: "no-cache" } },
});
