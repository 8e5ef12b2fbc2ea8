/**
 * Gives what all addresses of one visitor have in common. With IPv6 everybody has more of them than there are passwords, and
 * could take another one for each attempt.
 */
export function findNetwork(address: string): string {
  // IPv4, also within IPv6.
  if (address.includes(".")) return address;
  const [start = [], end = []] = address.split("::").map((part) => part.split(":"));
  const zeros = Array<string>(Math.max(0, 8 - start.length - end.length)).fill("0");
  return [...start, ...zeros, ...end].slice(0, 4).join(":");
}
