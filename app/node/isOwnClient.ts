import { readFileSync } from "node:fs";
import type { Socket } from "node:net";

/**
 * Whether the client of a local connection runs as this user or as root. Every user of this machine can connect, but
 * only Linux tells who owns a socket. On other systems, this always returns true.
 */
export function isOwnClient({ localPort, remotePort }: Pick<Socket, "localPort" | "remotePort">): boolean {
  if (process.platform !== "linux") return true;
  // Comparing only the ports is safe: if another connection uses the same ports on other addresses, we refuse at worst.
  const [server, client] = [localPort, remotePort].map(
    (port = 0) => `:${port.toString(16).toUpperCase().padStart(4, "0")}`,
  );
  const owners = ["tcp", "tcp6"].flatMap(readSockets).flatMap((line) => {
    const [, local, remote, , , , , owner, , inode] = line.trim().split(/\s+/);
    // Many kernels list closed sockets as owned by root, whoever owned them. Their inode is 0.
    return local?.endsWith(client!) && remote?.endsWith(server!) && inode !== "0" ? Number(owner) : [];
  });
  return owners.length > 0 && owners.every((owner) => owner === 0 || owner === process.getuid!());
}

function readSockets(protocol: string): string[] {
  try {
    return readFileSync(`/proc/net/${protocol}`, "latin1").split("\n");
  } catch {
    // Without IPv6, the second list doesn't exist. A client that is in neither list is refused.
    return [];
  }
}
