import { rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { isOwnServer } from "../../../app/node/isOwnClient.ts";

const servers = new Map<string, Server>();

/**
 * Xdebug obeys whoever it connects to, and every user of this machine can take its port. So it connects to a socket of
 * ours, from which only a debugger of this user can be reached.
 */
export function passOnDebugger(path: string, debuggerPort = 9003): void {
  servers.get(path)?.close();
  rmSync(path, { force: true });
  const server = createServer((socket) => {
    const client = connect(debuggerPort, "127.0.0.1");
    for (const [one, other] of [
      [socket, client],
      [client, socket],
    ] as const) {
      one.on("error", () => other.destroy()).on("close", () => other.destroy());
    }
    client.on("connect", () => {
      if (isOwnServer(debuggerPort)) socket.pipe(client).pipe(socket);
      else socket.destroy();
    });
  });
  // Without it, pages run as they do when no debugger listens.
  server.on("error", () => server.close());
  servers.set(path, server.listen(path).unref());
}
