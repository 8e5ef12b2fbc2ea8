/** Global variables, which add-ons read by these names too. Windows copy the first three when they open. */
declare global {
  /** A new id for each launch. */
  var sessionId: string | undefined;
  /** Whether sites use `localhost` with their own port instead of their domain. */
  var localhostRouting: boolean | undefined;
  /** How to reach the application's GraphQL server, once it has an address. */
  var graphqlConnectionInfo: GraphQLConnectionInfo | undefined;
  /** An add-on can set this to keep the application from changing the hosts file. */
  var suppressHostsUpdate: boolean | undefined;
  /** An add-on can set this to get all site addresses with the site's domain, whatever the routing. */
  var forceSiteDomainAsHost: boolean | undefined;
}

export interface GraphQLConnectionInfo {
  port: number;
  /** Clients send it after the word "Bearer". */
  authToken: string;
  url: string;
  subscriptionUrl: string;
}
