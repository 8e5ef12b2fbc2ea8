import dns from "node:dns";
import type { LookupFunction } from "node:net";
import { Agent } from "undici";

const lookupIpv6First: LookupFunction = (host, options, callback) => {
  dns.lookup(host, { ...options, family: 6 }, (error, address, family) => {
    // The error code for a host without an IPv6 address differs between systems, so try IPv4 after any error.
    if (error) dns.lookup(host, { ...options, family: 4 }, callback);
    else callback(null, address, family);
  });
};

// The callers set the time limits.
const unlimited = { headersTimeout: 0, connect: { timeout: 0 } };

/** These agents keep their connections open for the next request. The first one also reaches hosts without IPv6. */
export const familyAgents = {
  6: new Agent({ ...unlimited, connect: { ...unlimited.connect, family: 6, lookup: lookupIpv6First } }),
  4: new Agent({ ...unlimited, connect: { ...unlimited.connect, family: 4 } }),
};
