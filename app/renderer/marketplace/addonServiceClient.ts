import { ApolloClient, HttpLink, InMemoryCache } from "@apollo/client";
import { endpoints } from "../../shared/constants/endpoints.ts";

/** Asks the catalogue of all add-ons, which lies outside the application. Its answers are never old. */
export const addonServiceClient = new ApolloClient({
  link: new HttpLink({ uri: () => endpoints.addonsCatalogue }),
  cache: new InMemoryCache(),
  defaultOptions: { watchQuery: { fetchPolicy: "no-cache" } },
});
