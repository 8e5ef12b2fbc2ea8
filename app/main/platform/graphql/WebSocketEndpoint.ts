import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { CloseCode } from "graphql-ws";
import { useServer as speakProtocol } from "graphql-ws/use/ws";
import { WebSocketServer } from "ws";
import type { GraphQLEngine } from "./GraphQLEngine.ts";
import { maxRequestBytes } from "./GraphQLServer.ts";

/** Serves subscriptions. Clients send their token in their first message. */
export class WebSocketEndpoint {
  readonly #server = new WebSocketServer({ noServer: true, path: "/graphql", maxPayload: maxRequestBytes });
  readonly #dispose: () => unknown;

  constructor(engine: GraphQLEngine, isAuthorized: (authorization: unknown) => boolean) {
    const { dispose } = speakProtocol(
      {
        onConnect({ connectionParams, extra }) {
          const authToken = connectionParams?.authToken;
          if (isAuthorized(authToken)) return { authToken };
          extra.socket.close(CloseCode.Forbidden, "Invalid Bearer token.");
          return false;
        },
        onSubscribe: (_context, _id, request) => engine.prepare(request),
        execute: (args) => engine.execute(args),
        onNext: (_context, _id, _request, _args, result) => engine.logFailures(result),
      },
      this.#server,
    );
    this.#dispose = dispose;
  }

  connect(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    this.#server.handleUpgrade(request, socket, head, (client) => this.#server.emit("connection", client, request));
  }

  async end(): Promise<void> {
    const whenEnded = this.#dispose();
    // The clients were asked to close. Those that don't respond would keep the application from quitting.
    for (const client of this.#server.clients) client.terminate();
    await whenEnded;
  }
}
