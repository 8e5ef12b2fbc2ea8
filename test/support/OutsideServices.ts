/*
 * Runs one local HTTP server and writes a JSON file that gives its address for each endpoint name.
 * Requests look up their listener in `answers` when they arrive, so entries can be added or
 * replaced while the server runs. Disposal closes the server and deletes the file.
 */
import { once } from "node:events";
import { rm, writeFile } from "node:fs/promises";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { randomUUID } from "node:crypto";

/** Stands in for all other machines that the application talks to. Unknown paths return 404. */
export class OutsideServices {
  /** By path. */
  readonly answers: Record<string, RequestListener> = {};
  readonly address: string;
  /** An application that is started with this environment uses this server. */
  readonly environment: { ORVEL_ENDPOINTS: string };
  readonly #server: Server;

  private constructor(server: Server, endpointsPath: string) {
    this.#server = server;
    // The port is known only once the server listens, so `start` waits for that before it
    // constructs the object.
    this.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    this.environment = { ORVEL_ENDPOINTS: endpointsPath };
    server.on("request", (request, response) => {
      // The query string is cut off and the method is ignored: "/a?b=1" finds the entry "/a".
      const answer = this.answers[request.url!.replace(/\?.*/, "")];
      if (answer) answer(request, response);
      else response.writeHead(404).end();
    });
  }

  static async start(): Promise<OutsideServices> {
    const server = createServer().listen(0, "127.0.0.1");
    await once(server, "listening");
    const services = new OutsideServices(server, join(tmpdir(), `orvel-endpoints-${randomUUID()}.json`));
    const { address } = services;
    const names = [
      "addonsCatalogue",
      "community",
      "downloads",
      "publicAddress",
      "staticFiles",
      "website",
      "wordpressApi",
      "wordpressDownloads",
    ];
    const endpoints = Object.fromEntries(names.map((name) => [name, address]));
    await writeFile(services.environment.ORVEL_ENDPOINTS, JSON.stringify(endpoints));
    return services;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    // `close` alone would leave busy connections open, and they could keep the test process alive.
    this.#server.close().closeAllConnections();
    await rm(this.environment.ORVEL_ENDPOINTS);
  }
}
