/** The new name of a host that is the old domain or lies below it. Others keep theirs. */
export function moveDomain(host: string, oldDomain: string, newDomain: string): string {
  const isMoving = `.${host}`.toLowerCase().endsWith(`.${oldDomain}`.toLowerCase());
  return isMoving ? host.slice(0, -oldDomain.length) + newDomain : host;
}

/** The same for an address with its protocol. */
export function moveAddress(address: string, oldDomain: string, newDomain: string): string {
  return replaceHost(address, (host) => moveDomain(host, oldDomain, newDomain));
}

/** The host has its port with it. Everything else stays as it is written. */
export function replaceHost(address: string, replace: (host: string) => string): string {
  return address.replace(/(?<=^[^/]*\/\/)[^/?#]*/, replace);
}
