import dns from "node:dns";
import type { LookupFunction } from "node:net";
import { Agent } from "undici";

const lookupIpv6First: LookupFunction = (host, options, callback) => {
  dns.lookup(host, { ...options, family: 6 }, (error, address, family) => {
    // Which code tells that a host has no IPv6 address differs between systems.
    if (error) dns.lookup(host, { ...options, family: 4 }, callback);
    else callback(null, address, family);
  });
};

// Whoever asks sets the time limit.
const unlimited = { headersTimeout: 0, connect: { timeout: 0 } };

/** Keep their connections for the next request. The first reaches hosts without IPv6, too. */
export const familyAgents = {
  6: new Agent({ ...unlimited, connect: { ...unlimited.connect, family: 6, lookup: lookupIpv6First } }),
  4: new Agent({ ...unlimited, connect: { ...unlimited.connect, family: 4 } }),
};
