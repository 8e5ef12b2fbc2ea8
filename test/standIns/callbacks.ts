/** Returns the addresses to which a provider may send the browser back, for each of these hosts and ports. */
export function listCallbacks(hosts: string[], ports: number[]): string[] {
  return hosts.flatMap((host) => ports.map((port) => `http://${host}:${port}/callback`));
}
