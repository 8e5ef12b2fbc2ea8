import { once } from "node:events";
import { createServer as createWebServer, type RequestListener } from "node:http";
import { createServer as createSecureServer } from "node:https";
import { type AddressInfo, createServer, type Socket } from "node:net";
import type { CertificatePair } from "../../app/main/sites/certificates/createCertificate.ts";

/** The first byte that a client sends when it wants to encrypt. */
const tlsHandshake = 22;

export interface Listener extends AsyncDisposable {
  port: number;
}

/** Answers at one free port, both to `http://127.0.0.1` and to `https://localhost`. */
export async function listen(
  { certificate: cert, key }: CertificatePair,
  answer: RequestListener,
  port = 0,
): Promise<Listener> {
  const webServer = createWebServer(answer);
  const secureServer = createSecureServer({ cert, key }, answer);
  const sockets = new Set<Socket>();
  const server = createServer((socket) => {
    sockets.add(socket);
    socket.on("close", () => sockets.delete(socket));
    // Clients may go at any time.
    socket.on("error", () => undefined);
    socket.once("data", (start: Buffer) => {
      socket.pause();
      socket.unshift(start);
      (start[0] === tlsHandshake ? secureServer : webServer).emit("connection", socket);
      process.nextTick(() => socket.resume());
    });
  }).listen(port, "127.0.0.1");
  await once(server, "listening");
  return {
    port: (server.address() as AddressInfo).port,
    async [Symbol.asyncDispose]() {
      const closed = once(server.close(), "close");
      for (const socket of sockets) socket.destroy();
      await closed;
    },
  };
}
