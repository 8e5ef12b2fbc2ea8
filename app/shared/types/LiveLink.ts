/** What a site keeps of its public address, also while nothing leads there. */
export interface LiveLinkSettings {
  /** The first part of the public host name. Missing until the hub has given one. */
  subdomain?: string;
  /** Visitors need both. */
  basicAuthUsername: string;
  basicAuthPassword: string;
}

/** A Live Link as windows see it. */
export interface LiveLinkState {
  /** The public host name, with the port if there is one. */
  hostname: string;
  username: string;
  password: string;
  /** Whether the line is broken and being repaired. */
  reconnecting?: boolean;
  /** Whether the link is being stopped. */
  disabling?: boolean;
}

/** What the hub grants: a public address below a relay. */
export interface TunnelRequest {
  /** The relay's domain, without a scheme. */
  cluster_url: string;
  uuid: string;
  subdomain: { name: string };
  auth: { credentials: { username: string; password: string } };
}
