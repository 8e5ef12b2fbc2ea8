import { randomBytes } from "node:crypto";
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { isOwnClient } from "../../node/isOwnClient.ts";
import { createServer } from "../../node/nodeHttp.ts";

/** Keys in addresses are good for as long. */
const lifetimeMs = 60_000;

/**
 * Everyone on this machine can read the command line by which a browser gets an address. This gives another one, which
 * leads programs of this user to the real one.
 */
export async function hideAddress(address: string): Promise<string> {
  // Pages in the browser are programs of this user too, and could try all ports.
  const path = `/${randomBytes(16).toString("hex")}`;
  const server = createServer((request, response) => {
    const isExpected = request.url === path && isOwnClient(request.socket);
    const headers = { Connection: "close", "Cache-Control": "no-store" };
    response.writeHead(isExpected ? 303 : 403, isExpected ? { ...headers, Location: address } : headers).end();
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  server.unref();
  setTimeout(() => {
    server.close();
    server.closeAllConnections();
  }, lifetimeMs).unref();
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;
}
