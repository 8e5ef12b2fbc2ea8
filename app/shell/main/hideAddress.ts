import { randomBytes } from "node:crypto";
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { isOwnClient } from "../../node/isOwnClient.ts";
import { createServer } from "../../node/nodeHttp.ts";

/** Keys in addresses are valid for the same time. */
const lifetimeMs = 60_000;

/**
 * Every user of this machine can read the command line that passes an address to the browser. This returns another
 * address, which redirects to the real one, but only for programs of this user.
 */
export async function hideAddress(address: string): Promise<string> {
  // Pages in the browser count as this user's programs and could try all ports, so the path must be hard to guess.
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
