import { ApolloClient, ApolloLink, HttpLink, InMemoryCache } from "@apollo/client";
import { SetContextLink } from "@apollo/client/link/context";
import { GraphQLWsLink } from "@apollo/client/link/subscriptions";
import { createClient } from "graphql-ws";
import { OperationTypeNode } from "graphql";
import type { GraphQLConnectionInfo } from "../../shared/globals.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { provideClient } from "./ClientProvider.tsx";

const RETRY_MS = 500;

function whenServerStarts(): Promise<GraphQLConnectionInfo> {
  return new Promise((resolve) => {
    const stopListening = onIPCEvent("graphqlServerStarted", (connection) => {
      stopListening();
      resolve(connection);
    });
  });
}

/** Called for each connection, because the server gets a new token when it restarts. At first, it may not run yet. */
async function findServer(): Promise<GraphQLConnectionInfo & { authorization: string }> {
  const server = globalThis.graphqlConnectionInfo ?? (await whenServerStarts());
  return { ...server, authorization: `Bearer ${server.authToken}` };
}

const mutations = new SetContextLink(async () => {
  const { url, authorization } = await findServer();
  return { uri: url, headers: { authorization } };
}).concat(new HttpLink());

const readings = new GraphQLWsLink(
  createClient({
    url: async () => (await findServer()).subscriptionUrl,
    connectionParams: async () => ({ authToken: (await findServer()).authorization }),
    // Subscriptions must last as long as the window, so never stop trying to reconnect.
    retryAttempts: Infinity,
    // Otherwise the first try that finds no server would be the last one.
    shouldRetry: () => true,
    // By default, the pauses double without end, and for minutes the window shows what was.
    retryWait: () => new Promise((resolve) => setTimeout(resolve, RETRY_MS)),
    on: {
      connected: (_socket, _payload, wasRetry) => {
        // Nobody told this window what has changed in the meantime.
        if (wasRetry) orvelClient.refetchQueries({ include: "active" }).catch(reportError);
      },
    },
  }),
);

/**
 * This window's client for the application's GraphQL server. Add-ons use it too. Queries and subscriptions share a
 * connection, which keeps their order: the answer to a query can't overwrite a newer change.
 */
export const orvelClient = new ApolloClient({
  link: ApolloLink.split(({ operationType }) => operationType === OperationTypeNode.MUTATION, mutations, readings),
  cache: new InMemoryCache(),
  devtools: { enabled: true },
});
provideClient(orvelClient);
