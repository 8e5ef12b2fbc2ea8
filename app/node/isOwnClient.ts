import { readFileSync } from "node:fs";
import type { Socket } from "node:net";

/**
 * Whether a program of this user, or of root, is at the other end of a connection within this machine, where every user
 * can connect. Only Linux tells whose a socket is; elsewhere everyone passes.
 */
export function isOwnClient({ localPort, remotePort }: Pick<Socket, "localPort" | "remotePort">): boolean {
  if (process.platform !== "linux") return true;
  // Without the addresses, a like pair of ports at another one of them can only make us refuse.
  const [server, client] = [localPort, remotePort].map(
    (port = 0) => `:${port.toString(16).toUpperCase().padStart(4, "0")}`,
  );
  const owners = ["tcp", "tcp6"].flatMap(readSockets).flatMap((line) => {
    const [, local, remote, , , , , owner, , inode] = line.trim().split(/\s+/);
    // Many kernels list a socket that its program has closed as one of root, whoever it belonged to.
    return local?.endsWith(client!) && remote?.endsWith(server!) && inode !== "0" ? Number(owner) : [];
  });
  return owners.length > 0 && owners.every((owner) => owner === 0 || owner === process.getuid!());
}

function readSockets(protocol: string): string[] {
  try {
    return readFileSync(`/proc/net/${protocol}`, "latin1").split("\n");
  } catch {
    // There is no second list without IPv6. A client that stands in none is refused.
    return [];
  }
}
