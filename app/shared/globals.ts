/**
 * Process-wide variables, which add-ons read by these names too. Windows copy the first two when they start.
 */
declare global {
  /** One a launch. */
  var sessionId: string | undefined;
  /** Whether sites answer on `localhost` and a port of their own instead of on their domain. */
  var localhostRouting: boolean | undefined;
  /** Lets an add-on have all addresses of sites on their domains, whatever the routing. */
  var forceSiteDomainAsHost: boolean | undefined;
}

export {};
