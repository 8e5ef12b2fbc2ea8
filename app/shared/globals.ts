/**
 * Process-wide variables, which add-ons read by these names too. Windows copy the first three when they start.
 */
declare global {
  /** One a launch. */
  var sessionId: string | undefined;
  /** Whether sites answer on `localhost` and a port of their own instead of on their domain. */
  var localhostRouting: boolean | undefined;
  /** How to reach the application's GraphQL server, once it has an address. */
  var graphqlConnectionInfo: GraphQLConnectionInfo | undefined;
  /** Lets an add-on keep the application from changing the hosts file. */
  var suppressHostsUpdate: boolean | undefined;
  /** Lets an add-on have all addresses of sites on their domains, whatever the routing. */
  var forceSiteDomainAsHost: boolean | undefined;
}

export interface GraphQLConnectionInfo {
  port: number;
  /** Clients send it after the word "Bearer". */
  authToken: string;
  url: string;
  subscriptionUrl: string;
}
