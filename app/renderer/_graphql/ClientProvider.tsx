import type { ApolloClient } from "@apollo/client";
import { getApolloContext } from "@apollo/client/react";
import { makeObservable, observableRef, runInAction } from "mobx";
import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";

class ProvidedClient {
  /** The value of the context. The first screen has no client, and uses none. */
  value: { client?: ApolloClient } = {};

  constructor() {
    makeObservable(this, { value: observableRef });
  }
}

const provided = new ProvidedClient();
const ApolloContext = getApolloContext();

export function provideClient(client: ApolloClient): void {
  runInAction(() => (provided.value = { client }));
}

/** Lets all components inside it use the window's GraphQL client as soon as that has loaded. */
export const ClientProvider = observer(function ClientProvider({ children }: { children: ReactNode }) {
  return <ApolloContext value={provided.value}>{children}</ApolloContext>;
});
