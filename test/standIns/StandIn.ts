import { once } from "node:events";
import type { IncomingHttpHeaders, IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import type { EndpointName } from "../../app/shared/constants/endpoints.ts";
import type { CertificatePair } from "../../app/main/sites/certificates/createCertificate.ts";
import { type Listener, listen } from "./listen.ts";

/** The application learns the addresses of the last two from the answers of others. */
type ServerName = EndpointName | "archives" | "avatars";

type Method = "DELETE" | "GET" | "OPTIONS" | "POST" | "PUT";

/** Parts of the path that begin with a colon can be anything: `hosting/v1/installs/:id`. */
export type Place = `${ServerName}/${string}`;
export type Route = `${Method} ${Place}`;

export interface ReceivedRequest {
  method: string;
  server: ServerName;
  /** As it was sent, without the query. */
  path: string;
  /** What the parts with a colon are, by name. */
  parameters: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  /** Only JSON and forms. Whoever answers reads all else from `content`. */
  body: string;
  content: IncomingMessage;
}

export interface Answer {
  status?: number;
  headers?: OutgoingHttpHeaders;
  body?: string | Buffer | Readable;
}

type Respond = (request: ReceivedRequest) => Answer | Promise<Answer>;
export type Routes = Partial<Record<Route, Respond>>;

/**
 * What a service does in place of its answer: say something else, say nothing, or do what it was asked for and then lose
 * the line in the middle of the answer. With `delayMs`, it answers late.
 */
type Fault = Answer | "cut" | "silence" | { delayMs: number };

/** Thrown by those who answer, when they refuse a request. */
export class Refusal extends Error {
  override readonly name = "Refusal";
  readonly answer: Answer;

  constructor(answer: Answer) {
    super(`Refused with ${answer.status}.`);
    this.answer = answer;
  }
}

export function sendJson(value: unknown, status = 200): Answer {
  return { status, headers: { "content-type": "application/json" }, body: JSON.stringify(value) };
}

/** Stands in for one outside service, which may consist of several servers. It keeps the requests that it gets. */
export abstract class StandIn implements AsyncDisposable {
  /** Tests may change these at any time, but servers start only for those that are here from the beginning. */
  abstract readonly routes: Routes;
  readonly requests: ReceivedRequest[] = [];
  /** Without a slash at the end. */
  readonly addresses: Partial<Record<ServerName, string>> = {};
  /** Where it keeps its files. */
  folder = "";
  readonly #faults = new Map<Route, { fault: Fault; times: number }>();
  readonly #listeners: Listener[] = [];

  /** The folder is empty and its own. Others remove it. */
  async start(folder: string, certificate: CertificatePair): Promise<void> {
    this.folder = folder;
    const names = Object.keys(this.routes).map((route) => splitRoute(route as Route).server);
    for (const name of new Set(names)) {
      const listener = await listen(certificate, (request, response) => {
        // What goes wrong here must not look like a fault that a test has asked for.
        this.#answer(name, request, response).catch((error: Error) =>
          send(response, { status: 501, body: error.stack }),
        );
      });
      this.#listeners.push(listener);
      this.addresses[name] = `http://127.0.0.1:${listener.port}`;
    }
  }

  /** The same server with encryption. Only those who got the environment of the stand-ins trust its certificate. */
  getSecureAddress(name: ServerName): string {
    return this.addresses[name]!.replace("http://127.0.0.1", "https://localhost");
  }

  /** Makes requests fail, by default until `behave()`. */
  misbehave(route: Route, fault: Fault, times = Infinity): void {
    if (!this.routes[route]) throw new Error(`There is no route "${route}".`);
    this.#faults.set(route, { fault, times });
  }

  behave(): void {
    this.#faults.clear();
  }

  /** Returns the requests of one kind, oldest first. */
  listRequests(route: Route): ReceivedRequest[] {
    return this.requests.filter(({ method, server, path }) => matchRoute(route, method, server, path));
  }

  /** What else than its addresses the application needs to use the stand-in. */
  get environment(): Record<string, string> {
    return {};
  }

  /** Throws a refusal if whoever asks has no right to. */
  protected admit(_request: ReceivedRequest): void {}

  async [Symbol.asyncDispose](): Promise<void> {
    await Promise.all(this.#listeners.map((listener) => listener[Symbol.asyncDispose]()));
  }

  async #answer(server: ServerName, content: IncomingMessage, response: ServerResponse): Promise<void> {
    const { headers, method = "", url = "" } = content;
    const [path = "", ...query] = url.split("?");
    const type = headers["content-type"] ?? "";
    const body = /json|x-www-form-urlencoded/.test(type) ? await text(content).catch(() => "") : "";
    const request = { method, server, path, headers, body, content, query: new URLSearchParams(query.join("?")) };
    const [route, parameters = {}] = this.#findRoute(method, server, path);
    const received: ReceivedRequest = { ...request, parameters };
    this.requests.push(received);

    const fault = route && this.#takeFault(route);
    if (fault === "silence") return;
    if (typeof fault === "object" && "delayMs" in fault) await delay(fault.delayMs);
    else if (typeof fault === "object") return send(response, fault);
    const answer = await this.#respond(route, received);
    if (fault === "cut") await sendHalf(response, answer);
    else send(response, answer);
  }

  async #respond(route: Route | undefined, request: ReceivedRequest): Promise<Answer> {
    if (!route) return { status: 404 };
    try {
      this.admit(request);
      return await this.routes[route]!(request);
    } catch (error) {
      if (error instanceof Refusal) return error.answer;
      throw error;
    }
  }

  #findRoute(method: string, server: ServerName, path: string): [Route?, Record<string, string>?] {
    for (const route of Object.keys(this.routes) as Route[]) {
      // Whoever asks for the head gets that of the whole answer.
      const parameters = matchRoute(route, method === "HEAD" ? "GET" : method, server, path);
      if (parameters) return [route, parameters];
    }
    return [];
  }

  #takeFault(route: Route): Fault | undefined {
    const found = this.#faults.get(route);
    if (!found) return undefined;
    if (--found.times <= 0) this.#faults.delete(route);
    return found.fault;
  }
}

function splitRoute(route: Route) {
  const [, method, server, path] = /^(\w+) (\w+)(.*)$/.exec(route)!;
  return { method: method!, server: server as ServerName, path: path! };
}

/** Returns the parts of the path that can be anything, or nothing if the request is another one. */
function matchRoute(
  route: Route,
  method: string,
  server: ServerName,
  path: string,
): Record<string, string> | undefined {
  const expected = splitRoute(route);
  if (expected.method !== method || expected.server !== server) return undefined;
  // Like most servers, these don't mind further slashes at the beginning.
  const parts = path.replace(/^\/+/, "/").split("/");
  const expectedParts = expected.path.split("/");
  if (parts.length !== expectedParts.length) return undefined;
  const parameters: Record<string, string> = {};
  for (const [index, part] of expectedParts.entries()) {
    if (part.startsWith(":")) parameters[part.slice(1)] = decodeURIComponent(parts[index]!);
    else if (part !== parts[index]) return undefined;
  }
  return parameters;
}

function send(response: ServerResponse, { status = 200, headers, body = "" }: Answer): void {
  response.writeHead(status, headers);
  if (body instanceof Readable) {
    // An answer that never goes on has begun all the same.
    response.flushHeaders();
    body.pipe(response);
  } else response.end(body);
}

async function sendHalf(response: ServerResponse, { status = 200, headers, body = "" }: Answer): Promise<void> {
  const start = body instanceof Readable ? ((await once(body, "data")) as [Buffer])[0] : Buffer.from(body);
  if (start.length < 2) return void response.destroy();
  response.writeHead(status, { "content-length": start.length, ...headers });
  response.write(start.subarray(0, start.length / 2), () => response.destroy());
}
