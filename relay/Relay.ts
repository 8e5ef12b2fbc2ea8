import { X509Certificate } from "node:crypto";
import { once } from "node:events";
import { type IncomingMessage, ServerResponse } from "node:http";
import {
  type ClientHttp2Session,
  type ClientHttp2Stream,
  connect,
  type IncomingHttpHeaders,
  type OutgoingHttpHeaders,
} from "node:http2";
import { createServer, type Server } from "node:https";
import type { AddressInfo, Socket } from "node:net";
import type { Duplex } from "node:stream";
import { isSameSecret } from "../app/node/isSameSecret.ts";
import {
  joinStreams,
  selectPassedOn,
  takenOver,
  tunnelProtocol,
  tunnelSettings,
  watchTunnel,
} from "../app/node/tunnelProtocol.ts";
import { findNetwork } from "./findNetwork.ts";

interface Tunnel {
  session: ClientHttp2Session;
  /** The header that visitors have to send. It contains user name and password. */
  authorization: string;
}

export interface RelayOptions {
  /** Both as PEM. Links can only have names for which the certificate is valid. */
  certificate: string;
  key: string;
  port: number;
  /** The address of this machine at which it listens, by default all of them. */
  host?: string;
}

/** Wrong passwords that may come from one network in a minute. */
const mostWrongPasswords = 30;

/** Passes on visitors of public addresses to the applications that have opened tunnels for these. */
export class Relay implements AsyncDisposable {
  readonly #certificate: X509Certificate;
  readonly #server: Server;
  /** Of everybody, also those who have not said a word yet. */
  readonly #lines = new Set<Socket>();
  /** By host name. */
  readonly #tunnels = new Map<string, Tunnel>();
  /** Their number in this minute, by the networks of those who sent them. */
  readonly #wrongPasswords = new Map<string, number>();
  readonly #minutes = setInterval(() => this.#wrongPasswords.clear(), 60_000);

  private constructor({ certificate, key }: RelayOptions) {
    this.#certificate = new X509Certificate(certificate);
    this.#server = createServer({
      cert: certificate,
      key,
      headersTimeout: 20_000,
      // Uploads may take as long as they like.
      requestTimeout: 0,
      shouldUpgradeCallback: ({ headers }) => ["websocket", tunnelProtocol].includes(headers.upgrade!.toLowerCase()),
    });
    this.#server.on("connection", (line: Socket) => {
      this.#lines.add(line);
      line.on("close", () => this.#lines.delete(line));
    });
    this.#server.on("request", (request: IncomingMessage, response: ServerResponse) => {
      const tunnel = this.#admit(request, response);
      if (tunnel) forward(tunnel, request, response);
    });
    this.#server.on("upgrade", (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      socket.on("error", () => undefined);
      socket.unshift(head);
      const response = createResponse(request, socket);
      if (request.headers.upgrade!.toLowerCase() === tunnelProtocol) return this.#openTunnel(request, response, socket);
      const tunnel = this.#admit(request, response);
      if (tunnel) forwardWebSocket(tunnel, request, response, socket);
    });
  }

  static async start(options: RelayOptions): Promise<Relay> {
    const relay = new Relay(options);
    relay.#server.listen(options.port, options.host);
    await once(relay.#server, "listening");
    return relay;
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port;
  }

  /** The applications take it for a broken line, and look for the relay again. */
  async [Symbol.asyncDispose](): Promise<void> {
    clearInterval(this.#minutes);
    const closed = once(this.#server.close(), "close");
    for (const line of this.#lines) line.destroy();
    await closed;
  }

  /** Returns the tunnel that the visitor may use. Otherwise, the visitor has got an answer. */
  #admit(request: IncomingMessage, response: ServerResponse): Tunnel | undefined {
    const tunnel = this.#tunnels.get(readHostName(request));
    if (!tunnel) return refuse(response, 404, "There is no Live Link at this address.");
    if (!request.url!.startsWith("/")) return refuse(response, 400, "Only paths can be requested.");
    if (this.#isKnown(request, response, tunnel)) return tunnel;
    if (response.writableEnded) return undefined;
    response.setHeader("WWW-Authenticate", 'Basic realm="Live Link", charset="UTF-8"');
    return refuse(response, 401, "This Live Link needs its user name and password.");
  }

  /** Whether the request has the password of the tunnel. Who has tried too many gets an answer. */
  #isKnown({ headers, socket }: IncomingMessage, response: ServerResponse, { authorization }: Tunnel): boolean {
    // Scripts of the site may send what is meant for the site. That is no attempt to guess the password.
    if (!headers.authorization?.startsWith("Basic ")) return false;
    const network = findNetwork(socket.remoteAddress ?? "");
    const wrongPasswords = this.#wrongPasswords.get(network) ?? 0;
    if (wrongPasswords >= mostWrongPasswords) {
      refuse(response, 429, "There were too many wrong passwords. Try again in a minute.");
      return false;
    }
    if (isSameSecret(headers.authorization, authorization)) return true;
    this.#wrongPasswords.set(network, wrongPasswords + 1);
    return false;
  }

  #openTunnel(request: IncomingMessage, response: ServerResponse, socket: Duplex): void {
    const name = readHostName(request);
    const { authorization = "" } = request.headers;
    const [, credentials = ""] = /^Basic ([\w+/]+=*)$/.exec(authorization) ?? [];
    if (!/^.+:.+$/s.test(Buffer.from(credentials, "base64").toString())) {
      return refuse(response, 400, "A Live Link needs a user name and a password.");
    }
    if (!this.#certificate.checkHost(name)) return refuse(response, 421, "This relay has no certificate for the name.");
    const current = this.#tunnels.get(name);
    if (current && !this.#isKnown(request, response, current)) {
      if (!response.writableEnded) refuse(response, 409, "Somebody else has a Live Link with this name.");
      return;
    }
    response.detachSocket(request.socket);
    // HTTP/2 takes over the connection below this stream, where nothing else may be on its way.
    socket.write(`${switchTo(tunnelProtocol)}\r\n`, (error) => {
      if (!error) this.#keepTunnel(name, authorization, socket);
    });
  }

  #keepTunnel(name: string, authorization: string, socket: Duplex): void {
    // Often, this is the same application after its line was broken.
    const earlier = this.#tunnels.get(name)?.session;
    earlier?.goaway(takenOver);
    earlier?.destroy();
    // Each request names its host itself.
    const session = connect("https://localhost", { createConnection: () => socket, settings: tunnelSettings });
    const tunnel = { session, authorization };
    this.#tunnels.set(name, tunnel);
    watchTunnel(session, socket);
    session.on("error", () => undefined);
    session.on("close", () => {
      if (this.#tunnels.get(name) === tunnel) this.#tunnels.delete(name);
    });
  }
}

/** Without the port, which is the relay's own. */
function readHostName({ headers }: IncomingMessage): string {
  return (headers.host ?? "").toLowerCase().replace(/:\d+$/, "");
}

/** The connection ends after it, so that nobody has to read the rest of what the visitor wants to send. */
function refuse(response: ServerResponse, status: number, text: string): undefined {
  response.shouldKeepAlive = false;
  response.writeHead(status, { "content-type": "text/plain; charset=utf-8", "cache-control": "no-store" });
  response.end(`${text}\n`);
}

/** For a visitor who would like to speak another protocol, and does not get that far. */
function createResponse(request: IncomingMessage, socket: Duplex): ServerResponse {
  const response = new ServerResponse(request);
  response.assignSocket(request.socket);
  response.shouldKeepAlive = false;
  // Otherwise, visitors who don't hang up could hold as many lines as the relay can have.
  response.on("finish", () => socket.end(() => socket.destroy()));
  return response;
}

function forward(tunnel: Tunnel, request: IncomingMessage, response: ServerResponse): void {
  const { headers, method } = request;
  const hasBody = headers["transfer-encoding"] !== undefined || Number(headers["content-length"]) > 0;
  const stream = ask(tunnel, request, response, { ":method": method }, !hasBody);
  if (!stream) return;
  if (hasBody) request.pipe(stream);
  stream.once("response", (answer) => passOn(answer, stream, response));
}

/** As RFC 8441 says. */
function forwardWebSocket(tunnel: Tunnel, request: IncomingMessage, response: ServerResponse, socket: Duplex): void {
  const stream = ask(tunnel, request, response, { ":method": "CONNECT", ":protocol": "websocket" }, false);
  stream?.once("response", (answer) => {
    if (answer[":status"] !== 200) return passOn(answer, stream, response);
    response.detachSocket(request.socket);
    const lines = Object.entries(selectPassedOn(answer)).map(([name, value]) => `${name}: ${String(value)}\r\n`);
    socket.write(`${switchTo("websocket")}${lines.join("")}\r\n`);
    joinStreams(stream, socket);
  });
}

const switchTo = (protocol: string) =>
  `HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: ${protocol}\r\n`;

/** Asks the application for the visitor, who is told if there is no answer. */
function ask(
  { session }: Tunnel,
  { headers, socket, url }: IncomingMessage,
  response: ServerResponse,
  kind: OutgoingHttpHeaders,
  endStream: boolean,
): ClientHttp2Stream | undefined {
  const giveUp = () => refuse(response, 502, "This Live Link does not work at the moment.");
  // The password is the relay's business. WordPress would take it for one of its own.
  const { authorization: _, expect: _expect, host, ...others } = selectPassedOn(headers);
  const all = {
    ...others,
    "x-forwarded-for": socket.remoteAddress,
    ":scheme": "https",
    ":authority": host,
    ":path": url,
  };
  let stream: ClientHttp2Stream;
  try {
    stream = session.request({ ...all, ...kind }, { endStream });
  } catch {
    // The tunnel has just ended, or the visitor sends headers that nobody may send.
    return giveUp();
  }
  stream.on("error", () => undefined);
  stream.once("close", giveUp);
  stream.once("response", () => stream.off("close", giveUp));
  // If the stream was only closed, an upload that breaks off would seem to be complete.
  response.on("close", () => stream.destroy());
  return stream;
}

function passOn(answer: IncomingHttpHeaders, stream: ClientHttp2Stream, response: ServerResponse): void {
  try {
    response.writeHead(Number(answer[":status"]), selectPassedOn(answer));
  } catch {
    // The application belongs to strangers, and may answer what can't be passed on.
    response.destroy();
    return;
  }
  stream.pipe(response, { end: false });
  // An answer that breaks off breaks off for the visitor too. When the tunnel closes, it seems to end, but with a code.
  stream.once("end", () => (stream.rstCode ? response.destroy() : response.end()));
  stream.once("close", () => {
    if (!response.writableEnded) response.destroy();
  });
}
