import { networkInterfaces } from "node:os";

/** Whether servers can listen at `::1`. Where this machine has no IPv6, nginx and Apache would not start with it. */
export function hasIPv6(): boolean {
  return Object.values(networkInterfaces()).some((each) => each?.some(({ address }) => address === "::1"));
}
