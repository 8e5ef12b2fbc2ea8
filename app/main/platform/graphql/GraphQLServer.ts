import { once } from "node:events";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { GraphQLConnectionInfo } from "../../../shared/globals.ts";
import type { Logger } from "../../../shared/logging.ts";
import { createServer } from "../../../node/nodeHttp.ts";
import { isSameSecret } from "../../../node/isSameSecret.ts";
import type { GraphQLEngine, GraphQLRequest } from "./GraphQLEngine.ts";
import type { WebSocketEndpoint } from "./WebSocketEndpoint.ts";

/** The largest request that is accepted, by HTTP or by WebSocket. */
export const maxRequestBytes = 100 * 1024;
const loopbackAddresses = ["127.0.0.1", "::1", "::ffff:127.0.0.1"];

/** The parts that process the requests. */
export interface Backend {
  engine: GraphQLEngine;
  sockets: WebSocketEndpoint;
}

interface Answer {
  status: number;
  json: string;
}

class Refusal extends Error implements Answer {
  readonly status: number;
  readonly json: string;

  constructor(status: number, message: string, extensions?: { code: string }) {
    super(message);
    this.status = status;
    this.json = JSON.stringify({ errors: [{ message, extensions }] });
  }
}

/**
 * Answers all programs on this machine that know the token. The first request loads the backend: that blocks the process
 * for a moment, and would delay the first window if it was done at start-up.
 */
export class GraphQLServer {
  readonly #authToken: string;
  readonly #logger: Logger;
  readonly #server = createServer((request, response) => void this.#serve(request, response));
  readonly #loadBackend: (server: GraphQLServer) => Promise<Backend>;
  #backend: Promise<Backend> | undefined;

  readonly isAuthorized = (authorization: unknown): boolean =>
    typeof authorization === "string" && isSameSecret(authorization, `Bearer ${this.#authToken}`);

  constructor(authToken: string, logger: Logger, loadBackend: (server: GraphQLServer) => Promise<Backend>) {
    this.#authToken = authToken;
    this.#logger = logger;
    this.#loadBackend = loadBackend;
    this.#server.on("upgrade", (request, socket, head) => {
      this.#getBackend().then(
        ({ sockets }) => sockets.connect(request, socket, head),
        (error: unknown) => {
          this.#logger.error("A connection failed.", { error });
          socket.destroy();
        },
      );
    });
  }

  /** Listens on the preferred port, or on any free port if that one is taken. */
  async listen(preferredPort: number): Promise<GraphQLConnectionInfo> {
    const listenAt = (port: number) => once(this.#server.listen(port, "127.0.0.1"), "listening");
    await listenAt(preferredPort).catch(() => listenAt(0));
    const { port } = this.#server.address() as AddressInfo;
    const address = `127.0.0.1:${port}/graphql`;
    return { port, authToken: this.#authToken, url: `http://${address}`, subscriptionUrl: `ws://${address}` };
  }

  async end(): Promise<void> {
    const backend = await this.#backend?.catch(() => undefined);
    await backend?.sockets.end();
    this.#server.close();
    this.#server.closeAllConnections();
  }

  #getBackend(): Promise<Backend> {
    this.#backend ??= this.#loadBackend(this);
    return this.#backend;
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader("Access-Control-Allow-Origin", "*");
    if (request.method === "OPTIONS") {
      allowRequest(request, response);
      return;
    }
    const { status, json } = await this.#answer(request).catch((error: unknown) => this.#explain(error));
    // Clients that accept this type also read the errors of a rejected request.
    const type = "application/graphql-response+json";
    response.setHeader("Content-Type", request.headers.accept?.includes(type) ? type : "application/json");
    response.writeHead(status).end(json);
    // Discard the rest of an unread request body. Otherwise the client may never read the response.
    request.resume();
  }

  async #answer(request: IncomingMessage): Promise<Answer> {
    if (!loopbackAddresses.includes(request.socket.remoteAddress ?? "")) {
      return { status: 403, json: '{"error":"IP not allowed."}' };
    }
    if (request.url?.split("?")[0] !== "/graphql") throw new Refusal(404, "There is nothing here.");
    if (!this.isAuthorized(request.headers.authorization)) {
      throw new Refusal(401, "Invalid Bearer token.", { code: "UNAUTHENTICATED" });
    }
    if (request.method !== "POST") throw new Refusal(405, "Queries and mutations are posted.");
    const operation = await readOperation(request);
    const { engine } = await this.#getBackend();
    const result = await engine.run(operation);
    return { status: "data" in result ? 200 : 400, json: JSON.stringify(result) };
  }

  #explain(error: unknown): Answer {
    if (error instanceof Refusal) return error;
    this.#logger.error("A request failed.", { error });
    return new Refusal(500, error instanceof Error ? error.message : String(error));
  }
}

/** Answers the browser's question whether a page may send its token. Browsers cache this for two hours at most. */
function allowRequest(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader("Access-Control-Allow-Methods", "POST");
  response.setHeader("Access-Control-Allow-Headers", request.headers["access-control-request-headers"] ?? "");
  response.setHeader("Access-Control-Max-Age", 7200);
  response.writeHead(204).end();
}

async function readOperation(request: IncomingMessage): Promise<GraphQLRequest> {
  const chunks: Buffer[] = [];
  let sizeBytes = 0;
  for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    sizeBytes += chunk.length;
    if (sizeBytes > maxRequestBytes) throw new Refusal(413, "This request is too large.");
    chunks.push(chunk);
  }
  const operation = parseJson(Buffer.concat(chunks).toString());
  if (!isOperation(operation)) throw new Refusal(400, "A request is a JSON record with a query.");
  return operation;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function isOperation(value: unknown): value is GraphQLRequest {
  const { query, variables, operationName } = Object(value) as Partial<Record<keyof GraphQLRequest, unknown>>;
  return (
    typeof query === "string" && typeof (variables ?? {}) === "object" && typeof (operationName ?? "") === "string"
  );
}
